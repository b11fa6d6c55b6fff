import { fieldType } from '../field.ts'

/** The form shows the picture above all fields. */
export default fieldType({ label: '图像', control: false })
