/*
 * The same control serves records and searches, where `exactly` compares whole values.
 */
import { exactly } from '../conditions.ts'
import { fieldType } from '../field.ts'
import SwitchField from './Field.vue'

export default fieldType({ label: '开关', control: SwitchField, search: SwitchField, condition: exactly })
