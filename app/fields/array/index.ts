/*
 * Defines the field type that edits a list of elements.
 */
import { fieldType } from '../field.ts'
import ElementsField from './Field.vue'

export default fieldType({ label: '数组', control: ElementsField })
