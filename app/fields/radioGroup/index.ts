import { exactly } from '../conditions.ts'
import { fieldType } from '../field.ts'
import RadioGroupField from './Field.vue'
import RadioGroupSearch from './Search.vue'

export default fieldType({
  label: '组单选',
  editor: RadioGroupField,
  reports: { change: 'calculate', atOnce: true },
  search: RadioGroupSearch,
  condition: exactly,
})
