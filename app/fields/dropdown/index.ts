import autocomplete from '../autocomplete/index.ts'

/** Two names of one control; the column designer offers both. */
export default { ...autocomplete, label: '下拉列表' }
