import { fieldType } from '../field.ts'
import LinesField from './Field.vue'

export default fieldType({ editor: LinesField, untitled: true })
