import { fieldType } from '../field.ts'

/** Has no control of its own: the form shows a record's files below all fields. */
export default fieldType({ label: '文件', control: false, isList: true })
