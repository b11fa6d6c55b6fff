/** The sale price follows the purchase price. One that somebody has set himself does not do so in silence. */
import { toNumber } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import { columnsOf } from '#app/common/record/columns.ts'
import { toast } from '#app/kit/dialogs.ts'
import type { Editor } from './editor.ts'

interface Following {
  /** What the form has made of it last. */
  made?: unknown
  /** What stood there before, until its user has been told. */
  replaced?: unknown
}

const followings = new WeakMap<Editor, Following>()

const titleOf = ({ fa }: Editor, id: string) => columnsOf(fa).find((column) => column.id === id)?.title ?? ''

/** After each change of the purchase price; `before` is the sale price that stood there. */
export function notePrice(editor: Editor, before: unknown, { unitPrice }: Doc) {
  if (String(before) === String(unitPrice)) return
  const following = followings.get(editor) ?? {}
  followings.set(editor, following)
  const byDefault = columnsOf(editor.fa).find(({ id }) => id === 'unitPrice')?.defaultVal
  const isOwn = toNumber(before) !== 0 && before !== following.made && String(before) !== String(byDefault)
  if (isOwn) following.replaced ??= before
  following.made = unitPrice
}

/** Once the purchase price is complete. */
export function tellPrice(editor: Editor, { unitPrice }: Doc) {
  const following = followings.get(editor)
  const replaced = following?.replaced
  if (replaced === undefined) return
  delete following!.replaced
  if (String(replaced) !== String(unitPrice))
    toast(`${titleOf(editor, 'unitPrice')}随${titleOf(editor, 'buyPrice')}由 ${replaced} 改为 ${unitPrice}`)
}
