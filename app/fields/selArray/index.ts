/*
 * Keeps the defaults: the control has a title, and searches leave it out.
 */
import { fieldType } from '../field.ts'
import ListField from './Field.vue'

export default fieldType({ control: ListField })
