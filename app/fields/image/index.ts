import { fieldType } from '../field.ts'

/** Without a control: the form shows the picture of a record above all fields. */
export default fieldType({ label: '图像', control: false })
