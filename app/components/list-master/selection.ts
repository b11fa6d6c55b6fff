/** The user ticks rows, enters quantities of goods, or sets the rights of a position. */
import { toNumber } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import { RIGHTS } from '#model/rights.ts'
import { toast } from '#app/kit/dialogs.ts'
import { worthOf } from '#model/posting.ts'
import { stillLacks } from '#app/common/record/stock.ts'
import { isTicking, mostOf } from '#app/components/cards/choosing.ts'
import { strangersToFollow, isTicked, hasQuantity, isRightsMatrix, setIcon, showTools, tickedRows } from './list.ts'
import type { List, Sums } from './list.ts'

function tick(list: List, row: Doc) {
  row.check = '1'
  showTools(list, { selectDelete: true })
  setIcon(list, 'checkbox')
}

/** Ticks a row. If this begins a new choice, the ticks of an earlier one are removed first. */
export function tickAnew(list: List, row: Doc) {
  if (!isTicking(list.fa)) for (const one of tickedRows(list)) one.check = '0'
  tick(list, row)
}

/** Ticks a row, and offers the main tool of the page, which settles ticked rows or makes a new record of them. */
export function tickToBook(list: List, row: Doc) {
  showTools(list, { save: true })
  tickAnew(list, row)
}

export function tickPartnerTotal(list: List, row: Doc) {
  showTools(list, { excelout: true, print: true, share: true })
  tickToBook(list, row)
}

/** A long press shows or hides the bar's empty checkbox. While it is there, a change in one row changes all rows. */
export function pressRights(list: List, row: Doc) {
  row.permission.look = true
  setIcon(list, list.fa.config.rightIcon === 'checkbox' ? 'gear-filled' : 'checkbox')
}

export function tickAll(list: List) {
  for (const row of list.tbData) mark(list, row, true)
  setIcon(list, 'checkbox-filled')
  toast(`选中${list.tbData.length} 项`, 'success')
}

export function tickNone(list: List) {
  for (const row of list.tbData) mark(list, row, false)
  setIcon(list, 'checkbox')
  toast('取消选择')
}

/** In the list of a position's rights, a marked row means that the position may look at the table. */
function mark(list: List, row: Doc, on: boolean) {
  if (isRightsMatrix(list)) row.permission.look = on
  else row.check = on ? '1' : '0'
}

/** Rows stay chosen when they load anew. In lists for picking, rows that a search hides stay chosen, too. */
export function keepChoice(list: List, coming: Doc[], going: Doc[] = []) {
  const markedStrangers = strangersToFollow(list)
  const isChosen = (row: Doc) =>
    hasQuantity(row) || ((isTicking(list.fa) || list.fa.sign) && isTicked(row)) || markedStrangers.includes(row)
  const chosenRows = new Map([...list.outOfSight, ...going].filter(isChosen).map((row) => [row._id, row]))
  for (const row of coming) {
    const chosenRow = chosenRows.get(row._id) ?? {}
    const { selectQuantity, check } = chosenRow
    if (markedStrangers.includes(chosenRow)) Object.assign(row, chosenRow)
    if (selectQuantity) row.selectQuantity = selectQuantity
    if (check) row.check = check
    chosenRows.delete(row._id)
  }
  list.outOfSight = list.fa.sign || list.keepsTicksInSearch || markedStrangers.length ? [...chosenRows.values()] : []
}

const sumOf = (values: unknown[]) => Math.round(values.reduce<number>((sum, value) => sum + (Number(value) || 0), 0))

export const rowSums = (rows: Doc[]): Sums => ({
  count: rows.length,
  summation: sumOf(rows.map(worthOf)),
  sumquantity: sumOf(rows.map(({ quantity }) => quantity)),
})

/**
 * The user has ticked or cleared one of a position's rights to a table. Without the right to look at the table the
 * position has no other right to it.
 */
export function checkChange({ fa, tbData }: List, ticked: string[], index: number) {
  const look = ticked.includes('look')
  const rows = fa.config.rightIcon === 'checkbox' ? tbData : tbData.slice(index, index + 1)
  for (const { permission } of rows) for (const right of RIGHTS) permission[right] = look && ticked.includes(right)
}

export async function numChange(list: List, row: Doc, quantity: number) {
  if (quantity >= list.maxNum) {
    row.selectQuantity = 0
    toast(`数值超限，最大值:不能超过${list.maxNum / 1e15}千万亿`)
  } else if (await stillLacks(list.fa, row, () => toNumber(row.selectQuantity) > mostOf(row))) {
    row.selectQuantity = mostOf(row)
    toast(`存量不足,存量： ${row.existCount}${row.unit ?? ''}`)
  }
}
