/** The sale price follows the purchase price. The user is told when that replaces a sale price of his own. */
import { toNumber } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import { columnsOf } from '#app/common/record/columns.ts'
import { toast } from '#app/kit/dialogs.ts'
import type { Editor } from './editor.ts'

const titleOf = ({ fa }: Editor, id: string) => columnsOf(fa).find((column) => column.id === id)?.title ?? ''

/** Called at each key in the purchase price. `before` is the sale price until then. */
export function rememberOwnPrice({ fa, price }: Editor, before: unknown, { unitPrice }: Doc) {
  if (String(before) === String(unitPrice)) return
  const byDefault = columnsOf(fa).find(({ id }) => id === 'unitPrice')?.defaultVal
  const isOwn = toNumber(before) !== 0 && before !== price.made && String(before) !== String(byDefault)
  if (isOwn) price.replaced ??= before
  price.made = unitPrice
}

export function tellReplacedPrice(editor: Editor, { unitPrice }: Doc) {
  const { replaced } = editor.price
  if (replaced === undefined) return
  delete editor.price.replaced
  if (String(replaced) !== String(unitPrice))
    toast(`${titleOf(editor, 'unitPrice')}随${titleOf(editor, 'buyPrice')}由 ${replaced} 改为 ${unitPrice}`)
}
