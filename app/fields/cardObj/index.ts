/*
 * The control fills the form's width; the search form leaves this type out.
 */
import { fieldType } from '../field.ts'
import CardField from './Field.vue'

export default fieldType({ control: CardField, untitled: true })
