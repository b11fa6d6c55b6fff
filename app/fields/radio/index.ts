/*
 * Searches use the control of `switch`, and `exactly` finds the stored "1" and 1 alike.
 */
import { exactly } from '../conditions.ts'
import { fieldType } from '../field.ts'
import SwitchField from '../switch/Field.vue'
import RadioField from './Field.vue'

export default fieldType({ label: '单选', control: RadioField, search: SwitchField, condition: exactly })
