import { fieldType } from '../field.ts'

/** The form shows the files below all fields. */
export default fieldType({ label: '文件', control: false, isList: true })
