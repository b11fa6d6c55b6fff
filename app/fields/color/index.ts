/*
 * Both forms share one control; the search compares colours as texts.
 */
import { fieldType } from '../field.ts'
import { sharedSearch } from '../sharedSearch.ts'
import ColorField from './Field.vue'

export default fieldType({ label: '颜色', control: ColorField, search: sharedSearch(ColorField) })
