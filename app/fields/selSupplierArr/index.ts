import selSupplier from '../selSupplier/index.ts'
import PickedField from './Field.vue'

export default { ...selSupplier, editor: PickedField }
