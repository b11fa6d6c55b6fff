/*
 * One control serves both forms, and `exactly` finds "1" and 1 alike.
 */
import { exactly } from '../conditions.ts'
import { fieldType } from '../field.ts'
import TickField from './Field.vue'

export default fieldType({ label: '复选', control: TickField, search: TickField, condition: exactly })
