/*
 * A change recalculates the record, leaving the field also checks it, and searches match parts of
 * texts.
 */
import { fieldType } from '../field.ts'
import TextSearch from '../text/Search.vue'
import PickedField from './Field.vue'

export default fieldType({
  control: PickedField,
  reports: { change: 'calculate', leave: 'valueCheck' },
  search: TextSearch,
})
