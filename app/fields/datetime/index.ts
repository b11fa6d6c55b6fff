import DateField from '../calendar/Field.vue'
import { fieldType } from '../field.ts'
import TextSearch from '../text/Search.vue'

/** The search takes it for a text: "2024-07" finds the month. */
export default fieldType({
  control: DateField,
  clearable: true,
  reports: { change: 'valueCheck' },
  search: TextSearch,
})
