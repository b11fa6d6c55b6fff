/**
 * When the user types a purchase price for goods, the form also changes the sale price. If he had set the sale price
 * himself, a message tells him about the change.
 */
import { toNumber } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import { columnsOf } from '#app/common/record/columns.ts'
import { toast } from '#app/kit/dialogs.ts'
import type { Editor } from './editor.ts'

const titleOf = ({ fa }: Editor, id: string) => columnsOf(fa).find((column) => column.id === id)?.title ?? ''

/** The user types the purchase price, from which the form has just worked out the sale price. */
export function rememberOwnPrice({ fa, salePrice }: Editor, oldPrice: unknown, { unitPrice }: Doc) {
  if (String(oldPrice) === String(unitPrice)) return
  const byDefault = columnsOf(fa).find(({ id }) => id === 'unitPrice')?.defaultVal
  const isTyped = toNumber(oldPrice) !== 0 && oldPrice !== salePrice.reckoned && String(oldPrice) !== String(byDefault)
  if (isTyped) salePrice.replacedOwn ??= oldPrice
  salePrice.reckoned = unitPrice
}

/** The user has left the field of the purchase price. */
export function tellReplacedPrice(editor: Editor, { unitPrice }: Doc) {
  const { replacedOwn } = editor.salePrice
  if (replacedOwn === undefined) return
  delete editor.salePrice.replacedOwn
  if (String(replacedOwn) !== String(unitPrice))
    toast(`${titleOf(editor, 'unitPrice')}随${titleOf(editor, 'buyPrice')}由 ${replacedOwn} 改为 ${unitPrice}`)
}
