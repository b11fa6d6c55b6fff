/** Gives a new record its numbers: those that its form shows, or the next that no stored record has. */
import { placeOf } from '#app/tables.ts'
import { now } from '#model/clock.ts'
import {
  codeLists,
  documentNumbers,
  firstFree,
  GENERATED_KEY,
  jobNumberOf,
  numberingOf,
  partnerNumbers,
  staffNumbers,
  wanted,
  type NumberGenerator,
} from '#model/numbers.ts'
import { initialsOf, loadPinyin } from '#model/pinyin.ts'
import type { Datar, Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { count, find, findOne, greatestNumber, read, type Database } from '#cloud/store/index.ts'
import { takeTurn } from './turn.ts'

export interface NumberedTable {
  tbname: string
  /** The table's display name. */
  title: string
  columns: Column[]
}

interface Place {
  tx: Database
  table: NumberedTable
  gid: string
  field: string
  param: Doc
  record: Doc
}

/** The numbers that may be given, the best first; none when there is nothing to make them of. */
type Numbers = (place: Place) => Promise<Iterable<string>>

const generators: Record<NumberGenerator, Numbers> = {
  async formCodeNumber({ tx, table: { tbname, title }, gid, field }) {
    const initials = initialsOf(title)
    return initials ? documentNumbers(initials, await greatestNumber(tx, tbname, field, { gid }), now()) : []
  },

  async supplierCodeNumber({ tx, table: { tbname }, gid, record: { supplier_fid } }) {
    const partner = supplier_fid && (await findOne(tx, 'T_groupBook', { _id: supplier_fid, gid }))
    return partner?.groupCode ? partnerNumbers(partner.groupCode, await count(tx, tbname, { gid, supplier_fid })) : []
  },

  async EngCodeNumber({ tx, table: { tbname, columns }, gid, field, param: { codeCnName, len }, record }) {
    const source = record[columns.find(({ title }) => title === codeCnName)?.id ?? '']
    const initials = initialsOf(source)
    for (const codes of initials ? codeLists(initials, Number(len) || String(source).length) : []) {
      const taken = new Set((await find(tx, tbname, { gid, [field]: { $in: codes } })).map((one) => one[field]))
      const free = codes.find((code) => !taken.has(code))
      if (free) return [free]
    }
    return []
  },

  async jobNumber({ tx, table: { tbname }, gid, field, param: { len } }) {
    const datar: Datar = { tbname, M_action: 'ChaXunSum', matchObj: { gid }, projectObj: { [field]: 1 } }
    const { data = [] } = await read(tx, datar, async () => ({ rows: {} }))
    const taken = new Set(data.map((record) => jobNumberOf({ jobNum: record[field] })))
    return free(staffNumbers(len), taken)
  },
}

function* free(numbers: Iterable<string>, taken: Set<unknown>) {
  for (const number of numbers) if (!taken.has(number)) yield number
}

/** The values that records hold which are stored together: no other of them gets one of these as its number. */
export function valuesOf(records: Doc[]) {
  const known = new Map<string, Set<string>>()
  return (field: string) => {
    const values = known.get(field) ?? new Set(records.map((record) => String(record[field] ?? '')))
    known.set(field, values)
    return values
  }
}

/** For records without lines: only what their form has made can change. */
export async function numbersFor(
  tx: Database,
  tbname: string,
  record: Doc,
  generated: unknown,
  together = valuesOf([]),
): Promise<Doc> {
  const options = placeOf(tbname)?.data.tb_options
  if (!options || !Array.isArray(generated) || !generated.length) return {}
  const table = { tbname, title: options.tbname, columns: options.columns }
  return giveNumbers(tx, table, record.gid, { ...record, [GENERATED_KEY]: generated }, { together })
}

/**
 * Answers the fields to change: a number that was made by the form and is taken by now, and with `always` also one that
 * nobody may type and that is still missing. What people have typed is theirs. From here to the end of the transaction
 * nobody else gives numbers of this table.
 */
export async function giveNumbers(
  tx: Database,
  table: NumberedTable,
  gid: string,
  record: Doc,
  { always = false, together = valuesOf([]) } = {},
) {
  const numbers: Doc = {}
  const generated: unknown[] = Array.isArray(record[GENERATED_KEY]) ? record[GENERATED_KEY] : []
  const columns = table.columns.filter(
    (column) => numberingOf(column) && (generated.includes(column.id) || (always && column.readOnly)),
  )
  if (!columns.length) return numbers
  await loadPinyin()
  await takeTurn(tx, table.tbname, gid)
  for (const column of columns) {
    const field = column.id
    const isTaken = async (number: unknown) =>
      Boolean(await findOne(tx, table.tbname, { gid, [field]: wanted(column, number) }))
    if (record[field] && !(await isTaken(record[field]))) continue
    const { name, param = {} } = numberingOf(column)!
    const candidates = await generators[name]({ tx, table, gid, field, param, record })
    const number = await firstFree(candidates, (one) => together(field).has(one) || isTaken(one))
    if (!number) continue
    numbers[field] = number
    together(field).add(number)
  }
  return numbers
}
