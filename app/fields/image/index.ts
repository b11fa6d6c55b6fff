import { fieldType } from '../field.ts'

/** Has no control of its own: the form shows a record's picture above all fields. */
export default fieldType({ label: '图像', control: false })
