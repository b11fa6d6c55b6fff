/** Works out a form's amounts when it opens and after each change. Goods that go out must be in stock. */
import { difference, toNumber } from '#model/amount.ts'
import { TOO_MUCH } from '#model/posting.ts'
import { amountsOf } from '#model/record-amounts.ts'
import type { Doc } from '#model/request.ts'
import { calculateFormula } from '#app/common/record/convert.ts'
import { toast } from '#app/kit/dialogs.ts'
import { hideKeyboard } from '#app/kit/phone.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import { columnsOf, idsOf } from '#app/common/record/columns.ts'
import type { Editor } from './editor.ts'
import { modeOf } from './modes.ts'
import { rememberOwnPrice, tellReplacedPrice } from './price.ts'
import { refill } from '#app/common/record/record.ts'
import { stillLacks } from '#app/common/record/stock.ts'

/** Fields for texts and numbers report "calculate" while the user types, and "valueCheck" when he leaves them. */
export function calculate(editor: Editor, report: MainEvent) {
  const { fa, myCol } = editor
  const [index, kind, subject, field] = report
  // Typing a purchase price sets the sale price. When the user leaves the field, the sale price stays as it is: he may
  // already be typing one of his own.
  const typedField = kind === 'valueCheck' ? '' : field
  const event: MainEvent = [index, kind, subject, typedField]
  refill(myCol, columnsOf(fa), editor.focusedField())
  // a field that holds a list reports the list in place of the record
  const record: Doc = Array.isArray(subject) ? myCol : subject
  const isGoodsLine = fa.symbols !== undefined && idsOf(fa).includes('conUnit') && !modeOf(fa.opid).namesNoGoods
  if (isGoodsLine) convert(editor, event, record)
  const { unitPrice } = record
  deriveAmounts(editor, event, record)
  if (typedField === 'buyPrice') rememberOwnPrice(editor, unitPrice, record)
  else if (field === 'buyPrice') tellReplacedPrice(editor, record)
}

export const recalculate = (editor: Editor) => calculate(editor, [-1, 'calculate', editor.myCol, ''])

/** Works out the quantity of goods in the unit of the stock. If they go out, checks that there is enough. */
function convert(editor: Editor, event: MainEvent, line: Doc) {
  const { fa } = editor
  const [, kind, , typedField] = event
  const check = async () => {
    if (fa.symbols === '-' && (await numChange(editor, line))) deriveAmounts(editor, event, line)
  }
  editor.pending.run(check())
  const { quantity } = line
  const converted = calculateFormula(event, fa)?.then(() => {
    if (line.quantity !== quantity) editor.pending.run(check())
    deriveAmounts(editor, event, line)
  })
  editor.pending.run(converted)
  if (kind === 'calculate' && typedField) closeKeyboardSoon(editor, typedField)
}

function deriveAmounts(editor: Editor, event: MainEvent, record: Doc) {
  const { fa, calculateData, pending } = editor
  const [, , , typedField] = event
  const columns = idsOf(fa)
  // a field that the user leaves empty gets its default back, so the amounts are worked out with the default
  const withDefaults = { ...record }
  refill(withDefaults, columnsOf(fa))
  // the user may already be typing the amount: the field that he has left must not overwrite it
  const changed = editor.focusedField() === 'amount' ? 'amount' : typedField
  Object.assign(record, amountsOf(withDefaults, { columns, lineColumns: idsOf(fa.detail || {}), changed }))
  if (columns.includes('dueAmount') && !toNumber(record.dueAmount)) calculateData?.()
  const isNewWithLines = Array.isArray(record.detail) && columns.includes('names') && fa.M_action === 'TianJia'
  const stopSave = () => void editor.refusals++
  if (!isNewWithLines) pending.run(Promise.resolve(calculateData?.(event, fa)).catch(stopSave))
}

/** Empties a quantity that isn't in stock. Returns whether it did. */
export async function numChange(editor: Editor, line: Doc): Promise<boolean> {
  const goods = line.productId ?? {}
  const isRefused = await stillLacks(editor.fa.quote, goods, () => {
    const addedQuantity = difference(line.quantity, line.oldQuantity)
    // a stored line may keep what it took, even if the stock is below 0
    return String(goods.isStatistics) === '1' && addedQuantity > 0 && difference(goods.existCount, addedQuantity) < 0
  })
  if (isRefused) {
    toast(`存量不足,存量ss： ${goods.existCount ?? 0}${goods.unit ?? ''}`)
    line.quantity = ''
    // from `conQuantity` the form would work out the refused quantity again
    if (line.conUnit && line.conUnit !== line.unit) line.conQuantity = ''
    editor.refusals++
  }
  if (toNumber(line.quantity) < TOO_MUCH) return isRefused
  toast('数值超限，最大值:不能超过1千万亿')
  editor.refusals++
  editor.$life.later(500, () => (line.quantity = 0))
  return false
}

/** The keyboard covers the amounts: it closes soon after the last key, unless the user has gone to another field. */
function closeKeyboardSoon(editor: Editor, field: string) {
  editor.keepKeyboard()
  editor.keepKeyboard = editor.$life.later(3000, () => void (editor.focusedField() === field && hideKeyboard()))
}
