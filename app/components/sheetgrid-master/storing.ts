/** The way of one row to the back end. */
import { GENERATED_KEY, numberingOf } from '#model/numbers.ts'
import { RECORD_KEY } from '#model/request.ts'
import type { Doc } from '#model/request.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { stored, upOldData } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { newKey } from '#app/kit/key.ts'
import { isEmpty } from '#app/fields/words.ts'
import { changesOf, learn, recordOf } from './sheet.ts'
import type { Sheet } from './sheet.ts'

/** So many records are asked for at once. */
const MOST = 500

/** How a new row was sent before: after a lost answer it is sent again, and stored once. */
const tries = new WeakMap<Cells, { key: string; sent: Doc[] }>()

/** Resolves the record's id; an empty text when a colleague has deleted it, and false when nobody is signed in. */
export async function store(sheet: Sheet, row: Cells): Promise<string | false> {
  const before = stored.get(row)?.record
  // what is typed while the row is on its way is still to be saved
  const cells = [...row]
  const record = recordOf(sheet, row)
  const answer = await (before ? update(sheet, before._id, changesOf(sheet, row)) : add(sheet, row, record))
  if (!answer) return answer
  stored.set(row, { record: { ...before, ...record, ...answer }, cells })
  learn(sheet, row, answer)
  return answer._id
}

/** Resolves what the back end has made of the record. */
async function update(sheet: Sheet, _id: string, content: Doc): Promise<Doc | '' | false> {
  sheet.fa.Col = { ...content, _id }
  const reply = await upOldData(sheet)
  return reply && (reply.data?.updated ? { ...reply.data.data?.[0], _id } : '')
}

async function add(sheet: Sheet, row: Cells, { _id: _none, ...content }: Doc): Promise<Doc | false> {
  const { key, sent } = tries.get(row) ?? { key: newKey(), sent: [] }
  tries.set(row, { key, sent: [...sent, content] })
  const missing = numbersMissing(sheet, row)
  sheet.fa.Col = { ...content, [RECORD_KEY]: key, ...(missing.length && { [GENERATED_KEY]: missing }) }
  const _id = await upOldData(sheet).then((reply) => reply && reply.data?.id)
  if (!_id) return false
  // of several tries the back end keeps the first that arrives: it may lack what was corrected since
  const corrected = Object.entries(content).filter(([id, value]) => sent.some((one) => one[id] !== value))
  if (corrected.length) await update(sheet, _id, Object.fromEntries(corrected))
  return { _id }
}

/** Numbers that nobody types are given where the record is stored. */
const numbersMissing = ({ grid }: Sheet, row: Cells) =>
  grid!.options.columns.flatMap((column, x) =>
    column.readOnly && numberingOf(column) && isEmpty(row[x]) ? [column.id] : [],
  )

/** Shows the numbers that new records were given. */
export async function showNumbers(sheet: Sheet, added: Cells[]) {
  const { fa } = sheet
  const rows = new Map(added.filter((row) => numbersMissing(sheet, row).length).map((row) => [idOf(row), row]))
  const projectObj = Object.fromEntries(fa.tb_options!.columns.filter(numberingOf).map(({ id }) => [id, 1]))
  for (let at = 0; at < rows.size; at += MOST) {
    const matchObj = { _id: { $in: [...rows.keys()].slice(at, at + MOST) }, [fa.mainID]: fa.optionid }
    for (const { _id, ...numbers } of await rowsOf({ tbname: fa.tbname, matchObj, projectObj }))
      learn(sheet, rows.get(_id)!, numbers)
  }
  sheet.grid!.fit(added)
}

const idOf = (row: Cells): string => stored.get(row)!.record._id
