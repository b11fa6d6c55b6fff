/*
 * Gives the `type` entry of `data.menuVal` its choices from `fields`, in a copy made at each call.
 */
import { fields } from '#app/fields/index.ts'
import data from './data.ts'

/**
 * Fields without a label are left out.
 */
const types = () => Object.entries(fields).flatMap(([value, { label }]) => (label ? { name: label, value } : []))

export const attributes = () => data.menuVal.map((one) => (one.value === 'type' ? { ...one, items: types() } : one))
