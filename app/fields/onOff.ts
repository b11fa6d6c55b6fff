/** Fields that are on or off. Records hold "1" or "0", and some hold the number 1. */
import type { Column } from '#model/table.ts'

export const isOn = (value: unknown) => String(value) === '1'

export const opposite = (value: unknown) => (isOn(value) ? '0' : '1')

export const onOffWords = ({ id }: Column, usual: [string, string] = ['是', '否']): [string, string] =>
  id === 'sex' ? ['男', '女'] : usual
