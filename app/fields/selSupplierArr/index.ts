/*
 * Only the control differs from `selSupplier`, so changes to its reports or search apply here too.
 */
import selSupplier from '../selSupplier/index.ts'
import PickedField from './Field.vue'

export default { ...selSupplier, control: PickedField }
