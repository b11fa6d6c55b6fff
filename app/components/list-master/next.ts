/** The button at the foot of a list in which the user has chosen rows. The top bar or its menu has the same one. */
import { money } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import type { Tool } from '#app/common/data/com.ts'
import { choosesForOtherPage, isTicking } from '#app/components/cards/choosing.ts'
import { rowsWithQuantity, strangersToFollow, isRightsMatrix, tickedRows } from './list.ts'
import type { List } from './list.ts'
import { withWhatIsLeft } from './modes.ts'
import { visibleTables } from './navigation.ts'

export interface Next {
  name: string
  command: string
  /** For example "2条 12.31元". */
  note: string
}

const CONFIRM = { name: '确定', command: 'affirm.png' }
const OPEN_TOOLS = { name: '操作', command: 'list.png' }

/**
 * Returns undefined while no row is chosen. Only the list of a position's rights always has a button, so that the user
 * can also take all rights away.
 */
export function nextOf(list: List): Next | undefined {
  if (isRightsMatrix(list)) return { ...CONFIRM, note: `${visibleTables(list).length}项` }
  if (list.fa.follow) return addFriends(list)
  const rowsToHandOn = rowsWithQuantity(list)
  if (rowsToHandOn.length)
    return { ...CONFIRM, note: `${rowsToHandOn.length}种 共${totalOf(rowsToHandOn, 'selectQuantity')}` }
  const ticked = isTicking(list.fa) ? tickedRows(list) : []
  return ticked.length ? { ...commandFor(list), note: noteOf(withWhatIsLeft(list, ticked)) } : undefined
}

function addFriends(list: List): Next | undefined {
  const count = strangersToFollow(list).length
  return count ? { name: CONFIRM.name, command: 'save', note: `${count}位` } : undefined
}

function commandFor({ fa }: List): Omit<Next, 'note'> {
  if (choosesForOtherPage(fa)) return CONFIRM
  if (fa.waitsForRights) return OPEN_TOOLS
  const saveTools = Object.values(fa.tool as Record<string, Tool>).filter(
    ({ comm, check }) => check && comm.startsWith('save'),
  )
  // of several such tools the one with the command `save` is the main one
  const mainTool = saveTools.length === 1 ? saveTools[0] : saveTools.find(({ comm }) => comm === 'save')
  return mainTool ? { name: mainTool.cnName, command: mainTool.comm } : OPEN_TOOLS
}

const totalOf = (rows: Doc[], field: string) => money(...rows.map((row) => row[field]))

function noteOf(rows: Doc[]) {
  const [due, quantity] = [totalOf(rows, 'dueAmount'), totalOf(rows, 'quantity')]
  const sum = due ? `${due}元` : quantity ? `共${quantity}` : ''
  return `${rows.length}条 ${sum}`.trim()
}
