/*
 * Gives the type a control as wide as the form, and none for searches.
 */
import { fieldType } from '../field.ts'
import LinesField from './Field.vue'

export default fieldType({ control: LinesField, untitled: true })
