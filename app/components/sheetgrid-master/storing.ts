/** Sends the rows of a spreadsheet page to the server, and writes its answers into them. */
import { isList } from '#model/lists.ts'
import { GENERATED_KEY, numberingOf } from '#model/numbers.ts'
import { CORRECTS_KEY, RECORD_KEY, SEEN_FIELDS } from '#model/request.ts'
import type { Doc } from '#model/request.ts'
import { radioDefault } from '#app/common/record/default-mark.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { addAll, storedRows, upOldData } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { newKey } from '#app/kit/new-key.ts'
import { fieldOf } from '#app/fields/index.ts'
import { isOn } from '#app/fields/onOff.ts'
import { isEmpty } from '#app/fields/words.ts'
import { changesOf, refusals, writeCells, writeStored, recordOf } from './sheet.ts'
import type { Sheet } from './sheet.ts'

const ROWS_AT_ONCE = 500 // in one request

/** If the answer to a new row was lost, the row is sent again with the same key, and the server stores it only once. */
const sentBefore = new WeakMap<Cells, { key: string; sent: Doc[] }>()

/** Whether the server may have stored a new row: the answer to its save got lost, or has not come yet. */
export const isMaybeStored = ({ saving, isSaveUnanswered }: Sheet, row: Cells) =>
  (saving || isSaveUnanswered) && sentBefore.has(row) && !storedRows.has(row) && !refusals.has(row)

/** Returns the id, or an empty text if the record has been deleted. Returns false without a sign-in or a network. */
export async function updateRow(sheet: Sheet, row: Cells): Promise<string | false> {
  const { _id } = storedRows.get(row)!.record
  const markStored = keepAsSent(sheet, row)
  const answer = await sendChanges(sheet, row, _id)
  if (!answer) return answer
  markStored(answer)
  return _id
}

/**
 * If a colleague has changed an amount that the user overwrites, the server refuses the row, and answers with the
 * colleague's amount. When the user saves the row again, his own amount is stored. In a list, such as the contact
 * persons, the server keeps the changes of both users.
 */
async function sendChanges(sheet: Sheet, row: Cells, _id: string) {
  const content = changesOf(sheet, row)
  const storedCells = storedRows.get(row)!.cells
  const { columns } = sheet.grid!.options
  const changedPlaces = columns.flatMap(({ id }, x) => (id in content ? [x] : []))
  const amounts = changedPlaces.filter((x) => fieldOf(columns[x]!.type).numeric)
  const lists = changedPlaces.filter((x) => isList(columns[x]!, row[x], storedCells[x]))
  const seen = [...amounts, ...lists].map((x) => [columns[x]!.id, storedCells[x]])
  const sent = { ...content, ...(seen.length && { [SEEN_FIELDS]: Object.fromEntries(seen) }) }
  return sendFields(sheet, _id, sent).catch((error) => {
    const amountsNow: string[] | undefined = error.agree
    if (amountsNow) for (const [at, x] of amounts.entries()) storedCells[x] = Number(amountsNow[at])
    throw error
  })
}

async function sendFields(sheet: Sheet, _id: string, content: Doc): Promise<Doc | '' | false> {
  const reply = await upOldData(sheet, _id, content)
  return reply && (reply.data?.updated ? { ...reply.data.data?.[0], _id } : '')
}

/** Stores all these new rows or none. Returns false if the user is not signed in, or has no network. */
export async function addRows(sheet: Sheet, rows: Cells[]): Promise<boolean> {
  const markStored = rows.map((row) => keepAsSent(sheet, row))
  const records = rows.map((row) => {
    const { _id: _none, ...content } = recordOf(sheet, row)
    const { key, sent } = sentBefore.get(row) ?? { key: newKey(), sent: [] }
    sentBefore.set(row, { key, sent: [...sent, content] })
    const missing = numbersMissing(sheet, row)
    return { ...content, [RECORD_KEY]: key, ...(missing.length && { [GENERATED_KEY]: missing }) }
  })
  const ids = await addAll(sheet, records)
  if (!ids) return false
  for (const [at, _id] of ids.entries()) {
    await storeCorrections(sheet, rows[at]!, _id)
    markStored[at]!({ _id })
  }
  return true
}

/**
 * Remembers the values that are now sent. When the server has stored them, the returned function marks them as stored.
 * What the user has typed in between is still to be saved.
 */
function keepAsSent(sheet: Sheet, row: Cells) {
  const cells = [...row]
  const record = { ...storedRows.get(row)?.record, ...recordOf(sheet, row) }
  return (answer: Doc) => {
    storedRows.set(row, { record: { ...record, ...answer }, cells })
    const typed = changesOf(sheet, row)
    writeStored(sheet, row, answer)
    writeCells(sheet, row, typed)
  }
}

/** Stores the user's corrections of a row that was sent twice: the server may have stored only its first version. */
async function storeCorrections(sheet: Sheet, row: Cells, _id: string) {
  const { key, sent } = sentBefore.get(row)!
  const last = Object.entries(sent.at(-1)!)
  const corrected = last.filter(([id, value]) => sent.some((one) => one[id] !== value))
  if (corrected.length) await sendFields(sheet, _id, { ...Object.fromEntries(corrected), [CORRECTS_KEY]: [key] })
}

const numbersMissing = ({ grid }: Sheet, row: Cells) =>
  grid!.options.columns.flatMap((column, x) => (numberingOf(column) && isEmpty(row[x]) ? [column.id] : []))

export async function showNumbers(sheet: Sheet, added: Cells[]) {
  const { fa } = sheet
  const rows = new Map(added.filter((row) => numbersMissing(sheet, row).length).map((row) => [idOf(row), row]))
  const projectObj = Object.fromEntries(fa.tb_options!.columns.filter(numberingOf).map(({ id }) => [id, 1]))
  for (let at = 0; at < rows.size; at += ROWS_AT_ONCE) {
    const matchObj = { _id: { $in: [...rows.keys()].slice(at, at + ROWS_AT_ONCE) }, [fa.mainID]: fa.optionid }
    for (const { _id, ...numbers } of await rowsOf({ tbname: fa.tbname, matchObj, projectObj }))
      writeStored(sheet, rows.get(_id)!, numbers)
  }
  sheet.grid!.fit(added)
}

const idOf = (row: Cells): string => storedRows.get(row)!.record._id

/** Only one record can be the default: when the user marks another one, the server and the sheet unmark the rest. */
export async function unmarkOtherDefaults(sheet: Sheet, row: Cells, changed: Doc) {
  const { columns, data } = sheet.grid!.options
  const marks = columns.flatMap(({ id, type }, x) => (type === 'radio' && isOn(changed[id]) ? [{ id, x }] : []))
  if (!marks.length) return
  try {
    // If the user has marked two rows, `unmarkOtherDefaults` runs for the first row, and unmarks the second in the
    // sheet. Then it runs for the second row, whose mark is now only in `changed`.
    await radioDefault(sheet.fa, { ...recordOf(sheet, row), ...changed })
  } catch (error) {
    // the row counts as changed, so that the next save unmarks the others
    for (const { x } of marks) storedRows.get(row)!.cells[x] = ''
    throw error
  }
  for (const { id, x } of marks) {
    for (const other of data.filter((one) => one !== row && isOn(one[x]))) writeStored(sheet, other, { [id]: 0 })
    writeStored(sheet, row, { [id]: changed[id] })
  }
}
