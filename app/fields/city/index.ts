/*
 * The search form borrows the record's control, and part of a place is enough to find it.
 */
import { fieldType } from '../field.ts'
import { sharedSearch } from '../sharedSearch.ts'
import CityField from './Field.vue'

export default fieldType({
  label: '城市选择',
  control: CityField,
  hasClearButton: true,
  search: sharedSearch(CityField),
})
