/** Decides what a tap or a long press on a card of a list does. */
import type { Doc } from '#model/request.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import { choosesForOtherPage } from '#app/components/cards/choosing.ts'
import { rowsWithQuantity, isTicked, hasQuantity, tickedRows } from './list.ts'
import type { List } from './list.ts'
import { modeOf } from './modes.ts'
import { toggleFollow, openRecord, pick, pickOne } from './navigation.ts'
import { numChange, tickAnew, tickToBook } from './selection.ts'

/** Milliseconds in which users tap again because nothing seems to have happened. */
const TWICE = 500
let lastTap: { row?: Doc; at: number } = { at: -Infinity }

function detectSecondTap(row: Doc): boolean {
  const previousTap = lastTap
  lastTap = { row, at: performance.now() }
  return previousTap.row === row && lastTap.at - previousTap.at < TWICE
}

/** The user has tapped a card. */
export function toShow(list: List, [, , row]: MainEvent) {
  if (!detectSecondTap(row)) tapOf(list)(list, row)
}

function tapOf(list: List) {
  const { opid } = list.fa
  const picksOne = opid !== 'SelId' && choosesForOtherPage(list.fa)
  return picksOne ? (rowsWithQuantity(list).length ? countOne : pickOne) : (modeOf(opid).tap ?? openRecord)
}

export const tapChoosesRow = (list: List) => [countOne, toggleFollow, pick, pickOne, tickToBook].includes(tapOf(list))

/** Once the user has entered a quantity for one article, a tap on another article sets its quantity to 1. */
function countOne(list: List, row: Doc) {
  if (hasQuantity(row)) return
  row.selectQuantity = 1
  void numChange(list, row, 1)
}

/** The user has pressed a card long. Lists of goods, approvals and holiday requests (`cardNumBoxshow`) ignore that. */
export function selected1(list: List, row: Doc) {
  const { opid, cardNumBoxshow } = list.fa
  if (cardNumBoxshow) return
  const { longPress = tickAnew } = modeOf(opid)
  return longPress(list, row)
}

/**
 * The user taps a card while rows are ticked. In lists where he can delete the ticked rows, a tap beside the boxes ends
 * the choice. In all other lists the tap ticks or unticks the card, and the choice ends when no tick is left.
 */
export function touchTicked(list: List, event: MainEvent) {
  const [, kind, row] = event
  const isBeside = kind === 'uncheck'
  const endsAtOnce = !list.fa.sign && !modeOf(list.fa.opid).forbidsDeleting
  if (endsAtOnce) return isBeside && list.$emit('mainEvent', event)
  // A box changes its tick by itself, even at a quick second tap. That second change is undone here.
  const isSecond = detectSecondTap(row)
  if (isBeside ? !isSecond : isSecond) row.check = isTicked(row) ? '0' : '1'
  if (!tickedRows(list).length) list.$emit('mainEvent', [-1, 'uncheck', row, ''])
}
