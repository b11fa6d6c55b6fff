/** What touching a card does, by the way the list was opened. */
import type { Doc } from '#model/request.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import { countedRows, isChecked, isCounted, tickedRows } from './list.ts'
import type { List } from './list.ts'
import { modeOf } from './modes.ts'
import { follow, openRecord, pick, pickOne } from './navigation.ts'
import { numChange, tickAnew, tickToBook } from './selection.ts'

/** Milliseconds in which people tap again because nothing seems to have happened. */
const TWICE = 500
let last: { row?: Doc; at: number } = { at: -Infinity }

/** Whether a tap means the same as the one before it. */
function isSecondTap(row: Doc): boolean {
  const before = last
  last = { row, at: performance.now() }
  return before.row === row && last.at - before.at < TWICE
}

export function toShow(list: List, [, , row]: MainEvent) {
  if (!isSecondTap(row)) tapOf(list)(list, row)
}

function tapOf(list: List) {
  const { opid, config } = list.fa
  const picksOne = opid !== 'SelId' && config.img3 === 'affirm.png'
  return picksOne ? (countedRows(list).length ? countOne : pickOne) : (modeOf(opid).tap ?? openRecord)
}

/** A tap takes the row for something, and does not only open what there is to read. */
export const takesRows = (list: List) => [countOne, follow, pick, pickOne, tickToBook].includes(tapOf(list))

/** Beside what is counted out already, a tap takes one of this, too. */
function countOne(list: List, row: Doc) {
  if (isCounted(row)) return
  row.selectQuantity = 1
  void numChange(list, row, 1)
}

/** Cards with a number box are counted out, not ticked. */
export function selected1(list: List, row: Doc) {
  const { opid, cardNumBoxshow } = list.fa
  if (cardNumBoxshow) return
  const { press = tickAnew } = modeOf(opid)
  return press(list, row)
}

/**
 * A card was touched while rows are ticked. Where something is made of them it is ticked, too, or no longer, and with the
 * last tick the choice ends. Where they can be deleted, any touch beside the ticks ends it.
 */
export function touchTicked(list: List, event: MainEvent) {
  const [, kind, row] = event
  const isBeside = kind === 'uncheck'
  const endsAtOnce = !list.fa.sign && !modeOf(list.fa.opid).keepsRows
  if (endsAtOnce) return isBeside && list.$emit('mainEvent', event)
  // the box has changed its tick already, which a second tap did not mean
  if (isBeside !== isSecondTap(row)) row.check = isChecked(row) ? '0' : '1'
  if (!tickedRows(list).length) list.$emit('mainEvent', [-1, 'uncheck', row, ''])
}
