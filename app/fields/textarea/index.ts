/*
 * Declares the long text field, which borrows the text field's search and reports only on leaving.
 */
import { fieldType } from '../field.ts'
import TextSearch from '../text/Search.vue'
import TextareaField from './Field.vue'

export default fieldType({
  label: '长文本框',
  control: TextareaField,
  hasClearButton: true,
  reports: { leave: 'valueCheck' },
  search: TextSearch,
})
