import { fieldType } from '../field.ts'
import CardField from './Field.vue'

export default fieldType({ editor: CardField, untitled: true })
