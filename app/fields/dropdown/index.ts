import autocomplete from '../autocomplete/index.ts'

/** The column designer offers the same control by two names. */
export default { ...autocomplete, label: '下拉列表' }
