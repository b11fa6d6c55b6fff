import { fieldType } from '../field.ts'

/** Without a control: the form shows the files of a record below all fields. */
export default fieldType({ label: '文件', control: false, isList: true })
