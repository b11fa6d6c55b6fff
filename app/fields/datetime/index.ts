import DateField from '../calendar/Field.vue'
import { fieldType } from '../field.ts'
import TextSearch from '../text/Search.vue'

/** Records hold these dates as texts, and searches find parts of them: "2024-07" finds the whole month. */
export default fieldType({
  control: DateField,
  hasClearButton: true,
  reports: { change: 'valueCheck' },
  search: TextSearch,
})
