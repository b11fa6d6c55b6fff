import { fieldType } from '../field.ts'

/** The form shows a record's picture above its fields. */
export default fieldType({ label: '图像', editor: false })
