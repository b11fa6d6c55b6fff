/*
 * Declares a type whose records hold lists, with no control for searches.
 */
import { fieldType } from '../field.ts'
import CheckGroupField from './Field.vue'

export default fieldType({ label: '组复选', control: CheckGroupField, isList: true })
