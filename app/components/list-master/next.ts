/** The button at the foot that goes on with the chosen rows. The bar has the same behind its icons. */
import { money } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import type { Tool } from '#app/common/data/com.ts'
import { isChecking } from '#app/components/cards/choosing.ts'
import { countedRows, followedRows, isMatrix, tickedRows } from './list.ts'
import type { List } from './list.ts'
import { withWhatIsLeft } from './modes.ts'
import { mayLookAt } from './navigation.ts'

export interface Next {
  /** Its name and its command in the bar. */
  name: string
  command: string
  /** How many rows, and their sum. */
  note: string
}

const CONFIRM = { name: '确定', command: 'affirm.png' }
/** Opens the bar's tools, where several of them go on with the rows. */
const CHOOSE = { name: '操作', command: 'list.png' }

/** Nothing while no row is chosen. In the rights matrix it always stands there: a position may have no rights. */
export function nextOf(list: List): Next | undefined {
  if (isMatrix(list)) return { ...CONFIRM, note: `${mayLookAt(list).length}项` }
  if (list.fa.follow) return list.fa.opid === 'ListAddId' ? followed(list) : undefined
  const counted = countedRows(list)
  if (counted.length) return { ...CONFIRM, note: `${counted.length}种 共${totalOf(counted, 'selectQuantity')}` }
  const ticked = isChecking(list.fa) ? tickedRows(list) : []
  return ticked.length ? { ...wayOn(list), note: noteOf(withWhatIsLeft(list, ticked)) } : undefined
}

/** The strangers whom the user has marked become friends together. */
function followed(list: List): Next | undefined {
  const count = followedRows(list).length
  return count ? { name: CONFIRM.name, command: 'save', note: `${count}位` } : undefined
}

function wayOn({ fa }: List): Omit<Next, 'note'> {
  if (fa.config.img3 === CONFIRM.command) return CONFIRM
  const own = Object.values(fa.tool as Record<string, Tool>).filter(
    ({ comm, check }) => check && comm.startsWith('save'),
  )
  // the page may have another tool beside its main one
  const main = own.length === 1 ? own[0] : own.find(({ comm }) => comm === 'save')
  return main ? { name: main.cnName, command: main.comm } : CHOOSE
}

const totalOf = (rows: Doc[], field: string) => money(...rows.map((row) => row[field]))

function noteOf(rows: Doc[]) {
  const [due, quantity] = [totalOf(rows, 'dueAmount'), totalOf(rows, 'quantity')]
  const sum = due ? `${due}元` : quantity ? `共${quantity}` : ''
  return `${rows.length}条 ${sum}`.trim()
}
