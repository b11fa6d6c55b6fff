/*
 * Defines the date field, which reports a change as 'valueCheck' and builds its search condition
 * with `between`.
 */
import { between } from '../conditions.ts'
import { fieldType } from '../field.ts'
import DateField from './Field.vue'
import DateSearch from './Search.vue'

export default fieldType({
  label: '日历',
  control: DateField,
  hasClearButton: true,
  reports: { change: 'valueCheck' },
  search: DateSearch,
  condition: between,
})
