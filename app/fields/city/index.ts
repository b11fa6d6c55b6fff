import { fieldType } from '../field.ts'
import CityField from './Field.vue'
import CitySearch from './Search.vue'

export default fieldType({ label: '城市选择', editor: CityField, clearable: true, search: CitySearch })
