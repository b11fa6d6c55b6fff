import { fieldType } from '../field.ts'
import ColorField from './Field.vue'
import ColorSearch from './Search.vue'

export default fieldType({ label: '颜色', editor: ColorField, search: ColorSearch })
