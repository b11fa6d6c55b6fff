import autocomplete from '../autocomplete/index.ts'

/** Another name of the type `autocomplete` in the column designer. */
export default { ...autocomplete, label: '下拉列表' }
