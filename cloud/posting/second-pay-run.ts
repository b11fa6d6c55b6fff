/** A second pay run for a month may pay people twice: the server asks the user before it stores such a run. */
import { plain } from '#model/amount.ts'
import { monthOf } from '#model/attendance.ts'
import { formatDate, timeOf } from '#model/dates.ts'
import { grouped } from '#model/grouped.ts'
import { listed } from '#model/listed.ts'
import { numberingOf } from '#model/numbers.ts'
import { worthOf } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import type { Save } from '#model/voucher.ts'
import { find, Refusal, type Database } from '#cloud/store/index.ts'
import type { Clerk } from './clerk.ts'
import type { Line } from './lines.ts'
import { waitForTurn } from './turn.ts'
import type { Voucher } from './vouchers.ts'

export function payRunsOfMonth(
  db: Database,
  { tbname, payMonthField = '' }: Voucher,
  gid: string,
  time: number,
): Promise<Doc[]> {
  const { start, end } = monthOf(time)
  return find(db, tbname, { gid, [payMonthField]: { $gte: start, $lt: end } })
}

interface Change {
  lines: Line[]
  removedLines: Doc[]
  recordBefore?: Doc
}

/** If two users save at the same moment, the server stores the first pay run before it checks the second one. */
export async function askBeforeSecondPayRun(
  tx: Database,
  voucher: Voucher,
  { record, agreed = [] }: Save,
  { gid }: Clerk,
  { lines, removedLines, recordBefore }: Change,
) {
  const { tbname, title, columns, lineTable, payMonthField = '' } = voucher
  const time = record[payMonthField] && timeOf(record[payMonthField])
  const month = monthOf(time)
  const isStored = Boolean(recordBefore) && monthOf(timeOf(recordBefore![payMonthField])).start === month.start
  // if this run is already stored for the month, the server checks only the people whom the user has added to it
  const addedLines = isStored ? lines.filter(({ stored }) => !stored) : lines
  if (!time || (isStored && !addedLines.length)) return
  await waitForTurn(tx, tbname, gid)
  const agreedIds = new Set(agreed)
  // `storedRuns` also contains this run, because a colleague may just have added the same person to it
  const storedRuns = (await payRunsOfMonth(tx, voucher, gid, time)).filter(({ _id }) => !agreedIds.has(_id))
  const [sids, removedIds] = [storedRuns, removedLines].map((records) => records.map(({ _id }) => _id))
  const ofRuns = { gid, sid: { $in: sids }, _id: { $nin: removedIds } }
  const storedLines = await find(tx, lineTable, ofRuns, { fields: ['sid', 'productId', 'name'] })
  const { runsPayingTwice, names } = paidTwice(storedRuns, storedLines, addedLines, isStored)
  if (!runsPayingTwice.length) return
  const number = columns.find(numberingOf)!.id
  const runsInWords = runsPayingTwice
    .map((one) => `${title}${one[number] || one.names || ''}，共${plain(worthOf(one))}元`)
    .join('、')
  const when = formatDate(month.start, 'YYYY-MM').data
  throw new Refusal(
    `${when}已有${runsInWords}。再存一份会重复计算${names}，是否继续？`,
    409,
    runsPayingTwice.map(({ _id }) => _id),
  )
}

/** Finds stored pay runs for people on these lines, and returns these runs and the people's names. */
function paidTwice(storedRuns: Doc[], storedLines: Doc[], lines: Line[], isStored: boolean) {
  const linesByRun = grouped(
    storedLines.filter(({ productId }) => productId),
    ({ sid }) => sid,
  )
  const people = (sid: string) => linesByRun.get(sid) ?? []
  const peopleOnForm = new Map(lines.flatMap(({ itemId, sent }) => (itemId ? [[itemId, sent.name]] : [])))
  const runsPayingTwice = storedRuns.filter(({ _id }) => {
    const peopleOfRun = people(_id)
    return (
      peopleOfRun.some(({ productId }) => peopleOnForm.has(productId)) ||
      // the server assumes that a run pays everyone if no people are listed in it
      (!isStored && !(peopleOfRun.length && peopleOnForm.size))
    )
  })
  const peopleOfThoseRuns = new Map(
    runsPayingTwice.flatMap(({ _id }) => people(_id)).map(({ productId, name }) => [productId, name]),
  )
  const paidAgain = [...peopleOnForm].filter(([id]) => peopleOfThoseRuns.has(id))
  const isAll = !isStored && paidAgain.length === peopleOnForm.size && paidAgain.length === peopleOfThoseRuns.size
  return {
    runsPayingTwice,
    names: isAll
      ? ''
      : listed(paidAgain.map(([id, name]) => name || peopleOfThoseRuns.get(id) || '').filter(Boolean), '人'),
  }
}
