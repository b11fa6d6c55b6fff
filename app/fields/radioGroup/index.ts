/*
 * A choice recalculates the record immediately, not after the usual half second, and searches
 * compare the whole id.
 */
import { exactly } from '../conditions.ts'
import { fieldType } from '../field.ts'
import { sharedSearch } from '../sharedSearch.ts'
import RadioGroupField from './Field.vue'

export default fieldType({
  label: '组单选',
  control: RadioGroupField,
  reports: { change: 'calculate', atOnce: true },
  search: sharedSearch(RadioGroupField),
  condition: exactly,
})
