import { between } from '../conditions.ts'
import { fieldType } from '../field.ts'
import NumberField from './Field.vue'
import NumberSearch from './Search.vue'

export default fieldType({
  editor: NumberField,
  clearable: true,
  numeric: true,
  reports: { change: 'calculate', leave: 'valueCheck' },
  search: NumberSearch,
  condition: between,
})
