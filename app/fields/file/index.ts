import { fieldType } from '../field.ts'

/** The form lists a record's files below its fields. */
export default fieldType({ label: '文件', editor: false, isList: true })
