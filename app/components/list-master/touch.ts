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

function isSecondTap(row: Doc): boolean {
  const before = last
  last = { row, at: performance.now() }
  return before.row === row && last.at - before.at < TWICE
}

/** The user has tapped a card. */
export function toShow(list: List, [, , row]: MainEvent) {
  if (!isSecondTap(row)) tapOf(list)(list, row)
}

function tapOf(list: List) {
  const { opid, config } = list.fa
  // the bar has 确定, since the user picks for another page
  const picksOne = opid !== 'SelId' && config.img3 === 'affirm.png'
  return picksOne ? (countedRows(list).length ? countOne : pickOne) : (modeOf(opid).tap ?? openRecord)
}

/** Whether a tap chooses the row, and does not only open it. */
export const takesRows = (list: List) => [countOne, follow, pick, pickOne, tickToBook].includes(tapOf(list))

/** While goods are counted out, a tap on another card takes one of it, too. */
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
 * The user taps a card while rows are ticked. Where ticks are for deleting, a tap beside the boxes ends the choice.
 * Elsewhere it changes the card's tick, and the choice ends with the last one.
 */
export function touchTicked(list: List, event: MainEvent) {
  const [, kind, row] = event
  const isBeside = kind === 'uncheck'
  const endsAtOnce = !list.fa.sign && !modeOf(list.fa.opid).keepsRows
  if (endsAtOnce) return isBeside && list.$emit('mainEvent', event)
  // a tap on the box has changed the tick already; if it was a second tap, that is taken back
  if (isBeside !== isSecondTap(row)) row.check = isChecked(row) ? '0' : '1'
  if (!tickedRows(list).length) list.$emit('mainEvent', [-1, 'uncheck', row, ''])
}
