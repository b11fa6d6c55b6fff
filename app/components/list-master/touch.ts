/** What touching a card does, by the way the list was opened. */
import type { Doc } from '#model/request.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import type { List } from './list.ts'
import { modeOf } from './modes.ts'
import { openRecord, pickOne } from './navigation.ts'
import { tickAnew } from './selection.ts'

export function toShow(list: List, [, , row]: MainEvent) {
  const { opid, config } = list.fa
  const picksOne = opid !== 'SelId' && config.img3 === 'affirm.png'
  const tap = picksOne ? pickOne : (modeOf(opid).tap ?? openRecord)
  tap(list, row)
}

/** Cards with a number box are counted out, not ticked. */
export function selected1(list: List, row: Doc) {
  const { opid, cardNumBoxshow } = list.fa
  if (cardNumBoxshow) return
  const { press = tickAnew } = modeOf(opid)
  return press(list, row)
}
