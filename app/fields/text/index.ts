/*
 * Declares the text field, which reports 'calculate' on a change and 'valueCheck' on leaving.
 */
import { fieldType } from '../field.ts'
import TextField from './Field.vue'
import TextSearch from './Search.vue'

export default fieldType({
  label: '文本',
  control: TextField,
  hasClearButton: true,
  reports: { change: 'calculate', leave: 'valueCheck' },
  search: TextSearch,
})
