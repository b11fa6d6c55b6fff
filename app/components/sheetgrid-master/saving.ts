/** Saves a spreadsheet page: new rows are sent in groups, changed ones singly. A refused row keeps its typed values. */
import { isBlank } from '#model/check/record.ts'
import { now } from '#model/clock.ts'
import type { Column } from '#model/table.ts'
import { repeatMessage } from '#model/numbers.ts'
import { storedRows } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { emit } from '#app/kit/bus.ts'
import { CloudError } from '#app/kit/cloud.ts'
import { modal, toast, waitFor, type Say } from '#app/kit/dialogs.ts'
import { isEmpty } from '#app/fields/words.ts'
import { valueCheck } from './checks.ts'
import { clearHistory } from './history.ts'
import { isLocked, lacksLines, NEEDS_LINES, NO_RIGHT } from './locks.ts'
import { changesOf, isChanged, refusals } from './sheet.ts'
import type { Sheet } from './sheet.ts'
import { addRows, unmarkOtherDefaults, updateRow, showNumbers } from './storing.ts'

/** New rows in a request. If one of them is faulty, the server refuses all, and the app sends the others again. */
const GROUP = 500
const SENT_TOGETHER = 6 // changed rows that are sent at the same time

type Refused = [row: Cells, reason: string][]

/** Thrown to end the whole save, after the user has been told why. */
class Stopped extends Error {}

export async function UpdateAll(sheet: Sheet) {
  const changedRows = sheet.grid!.options.data.filter(isChanged)
  const storedBefore = changedRows.map((row) => storedRows.get(row))
  const refused: Refused = []
  sheet.isSaveUnanswered = false
  const isCompleted = await waitFor((say) => saveAll(sheet, changedRows, refused, say))
  // `isChanged` can't tell whether a row was stored: the user may have changed the row again during the save
  const isAnyStored = changedRows.some((row, at) => storedRows.get(row) !== storedBefore[at])
  if (isAnyStored) {
    clearHistory(sheet)
    emit('listEvent')
  }
  if (refused.some(([, reason]) => reason !== NO_RIGHT))
    await modal({ title: '以下记录未更新', content: sheet.errmsgTest, showCancel: false })
  else if (refused.length) toast(NO_RIGHT)
  else if (isCompleted) {
    sheet.saveDate = now()
    toast('操作已完成！')
  }
}

async function saveAll(sheet: Sheet, changedRows: Cells[], refused: Refused, say: Say): Promise<boolean> {
  const newRows = changedRows.filter((row) => !storedRows.has(row))
  const isCompleted = await sendAll(sheet, changedRows, refused, say).then(
    () => true,
    (error) => {
      if (error instanceof Stopped) return false
      throw error
    },
  )
  showRefused(sheet, changedRows, refused)
  // the records are stored, even if their numbers can't be loaded now
  await showNumbers(
    sheet,
    newRows.filter((row) => storedRows.has(row)),
  ).catch(() => {})
  return isCompleted
}

async function sendAll(sheet: Sheet, changedRows: Cells[], refused: Refused, say: Say) {
  const { grid } = sheet
  const show = (row: Cells) => say(`${grid!.yOf(row)}/${grid!.options.data.length - 1}条`)
  const acceptedRows: Cells[] = []
  for (const row of changedRows) {
    show(row)
    const reason = await reasonToRefuse(sheet, row)
    if (reason) refused.push([row, reason])
    else acceptedRows.push(row)
  }
  const newRows = acceptedRows.filter((row) => !storedRows.has(row))
  const editedRows = acceptedRows.filter((row) => storedRows.has(row))
  for (const group of groups(newRows, GROUP)) {
    show(group[0]!)
    await addGroup(sheet, group, refused)
  }
  for (const group of groups(editedRows, SENT_TOGETHER)) {
    show(group[0]!)
    const saves = group.map((row) => saveStored(sheet, row, refused))
    // if the answer to one row gets lost, the answers to the others still count
    await Promise.allSettled(saves)
    await Promise.all(saves)
  }
}

const groups = <One>(all: One[], size: number) =>
  Array.from({ length: Math.ceil(all.length / size) }, (_, at) => all.slice(at * size, (at + 1) * size))

async function reasonToRefuse(sheet: Sheet, row: Cells): Promise<string> {
  const { grid } = sheet
  const { columns, data } = grid!.options
  if (isLocked(sheet, row)) return NO_RIGHT
  if (isBlank(row[0])) return `${columns[0]!.title}不能为空`
  if (lacksLines(sheet, row)) return NEEDS_LINES
  const fromRowDown = { x1: 0, y1: grid!.yOf(row), x2: columns.length - 1, y2: data.length - 1 }
  const { result, msg } = await valueCheck(sheet, fromRowDown).catch(stop)
  return result ? '' : msg
}

function stop(error: unknown): never {
  toast(error instanceof CloudError ? error.message : '保存失败，请重试！')
  throw new Stopped()
}

function stopUnanswered(sheet: Sheet, error: unknown): never {
  sheet.isSaveUnanswered = true
  return stop(error)
}

/** When the server refuses a group of rows with one of these codes, a smaller group may succeed. */
const GROUP_REFUSED = [409, 413]

async function addGroup(sheet: Sheet, rows: Cells[], refused: Refused): Promise<void> {
  const changes = rows.map((row) => changesOf(sheet, row))
  try {
    if (!(await addRows(sheet, rows))) throw new Stopped()
  } catch (error) {
    if (error instanceof Stopped) throw error
    if (!(error instanceof CloudError) || !error.status) return stopUnanswered(sheet, error)
    if (rows.length === 1 || !GROUP_REFUSED.includes(error.status))
      return void refused.push(...rows.map((row): Refused[0] => [row, error.message]))
    return addWithoutTaken(sheet, rows, error.message, refused)
  }
  for (const [at, row] of rows.entries())
    await unmarkOtherDefaults(sheet, row, changes[at]!).catch((error) => refuseOrStop(sheet, row, error, refused))
}

/**
 * Sends a refused group again without the rows whose values the server has reported as repeated. If several rows
 * share a reported value, perhaps they repeat only each other, and no stored record. So the first of them is sent again,
 * too. If the server has reported no value, each half of the group is sent by itself.
 */
async function addWithoutTaken(sheet: Sheet, rows: Cells[], refusal: string, refused: Refused) {
  const { columns } = sheet.grid!.options
  const rowsByReason = new Map<string, Cells[]>(refusal.split('\n').map((reason) => [reason, []]))
  const rowsToSend = rows.filter(
    (row) => !columns.some((column, x) => rowsByReason.get(repeatMessage(column, row[x]))?.push(row)),
  )
  if (rowsToSend.length === rows.length) {
    for (const half of groups(rows, Math.ceil(rows.length / 2))) await addGroup(sheet, half, refused)
    return
  }
  for (const [reason, [first, ...repeats]] of rowsByReason)
    if (repeats.length) rowsToSend.push(first!)
    else if (first) refused.push([first, reason])
  if (rowsToSend.length) await addGroup(sheet, rowsToSend, refused)
  const repeatedRows: Cells[] = []
  for (const [reason, [first, ...repeats]] of rowsByReason) {
    const isStored = storedRows.has(first!) || refused.some(([row, why]) => row === first && why === reason)
    if (isStored) refused.push(...repeats.map((row): Refused[0] => [row, reason]))
    else repeatedRows.push(...repeats)
  }
  if (repeatedRows.length) await addGroup(sheet, repeatedRows, refused)
}

/** The column that the reason names; -1 when it names none. */
function faultyCell(row: Cells, reason: string, columns: Column[]) {
  const isNamed = ({ title }: Column, x: number) =>
    reason.startsWith(` ${x}.${title} `) ||
    reason.startsWith(`${title}不能为空`) ||
    (!isEmpty(row[x]) && reason.startsWith(`${title} ${row[x]} `))
  return columns.findIndex(isNamed)
}

async function saveStored(sheet: Sheet, row: Cells, refused: Refused) {
  const content = changesOf(sheet, row)
  try {
    const _id = await updateRow(sheet, row)
    if (_id === false) throw new Stopped()
    if (!_id) return void refused.push([row, '记录已不存在'])
    await unmarkOtherDefaults(sheet, row, content)
  } catch (error) {
    refuseOrStop(sheet, row, error, refused)
  }
}

function refuseOrStop(sheet: Sheet, row: Cells, error: unknown, refused: Refused) {
  if (error instanceof Stopped) throw error
  if (!(error instanceof CloudError) || !error.status) stopUnanswered(sheet, error)
  else refused.push([row, error.message])
}

function showRefused(sheet: Sheet, tried: Cells[], refused: Refused) {
  const { grid } = sheet
  const { columns } = grid!.options
  for (const row of tried) refusals.delete(row)
  for (const [row, reason] of refused) refusals.set(row, { reason, x: faultyCell(row, reason, columns) })
  const listed = refused.map(([row, reason]) => ({ y: grid!.yOf(row), reason })).sort((a, b) => a.y - b.y)
  sheet.errmsgTest = listed.map(({ y, reason }) => `第${y + 1}行:${reason}\n`).join('')
  grid!.refresh(tried)
}
