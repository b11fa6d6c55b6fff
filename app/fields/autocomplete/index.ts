/*
 * Defines the combo box field, which has its own search control and reports 'blur' on leaving.
 */
import { fieldType } from '../field.ts'
import ComboField from './Field.vue'
import ComboSearch from './Search.vue'

export default fieldType({
  label: '自动下拉',
  control: ComboField,
  looksUp: true,
  reports: { leave: 'blur' },
  search: ComboSearch,
})
