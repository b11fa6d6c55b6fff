/** Gives a new record its numbers: those that its form shows, or the next free ones. */
import { placeOf } from '#app/tables.ts'
import { now } from '#model/clock.ts'
import {
  GENERATED_KEY,
  jobNumberOf,
  numberingOf,
  asStored,
  type NextNumber,
  type NumberGenerator,
} from '#model/numbers.ts'
import { initialsOf, loadPinyin } from '#model/pinyin.ts'
import type { Datar, Doc } from '#model/request.ts'
import { isId } from '#model/rights.ts'
import type { Column } from '#model/table.ts'
import { count, findOne, greatestNumber, read, type Database, type ViewOf } from '#cloud/store/index.ts'
import { textOf } from './fields.ts'
import { FreeNumbers, Batch } from './free-numbers.ts'
import { codeLists, documentNumbers, partnerNumbers, staffNumbers } from './number-candidates.ts'
import { waitForTurn } from './turn.ts'

interface NumberedTable {
  tbname: string
  title: string
  columns: Column[]
}

interface FieldToNumber {
  tx: Database
  table: NumberedTable
  gid: string
  field: string
  param: Doc
  record: Doc
  /** If given, codes in records hidden from the user count as free, so that he does not learn of them. */
  viewOf?: ViewOf
}

const allRecords: ViewOf = async () => ({ rows: {} })

/** Returns possible numbers, the best first, or none if the record has no name or customer to make them from. */
type Generate = (target: FieldToNumber) => Promise<Iterable<string>>

const generators: Record<NumberGenerator, Generate> = {
  async formCodeNumber({ tx, table: { tbname, title }, gid, field }) {
    const initials = initialsOf(title)
    return initials ? documentNumbers(initials, await greatestNumber(tx, tbname, field, { gid }), now()) : []
  },

  async supplierCodeNumber({ tx, table: { tbname }, gid, record: { supplier_fid } }) {
    const partner = isId(supplier_fid) ? await findOne(tx, 'T_groupBook', { _id: supplier_fid, gid }) : undefined
    return partner?.groupCode ? partnerNumbers(partner.groupCode, await count(tx, tbname, { gid, supplier_fid })) : []
  },

  async EngCodeNumber({ table: { columns }, param: { codeCnName, len }, record }) {
    const source = textOf(record[columns.find(({ title }) => title === codeCnName)?.id ?? '']).slice(0, LONGEST_CODE)
    const initials = initialsOf(source)
    return initials ? singly(codeLists(initials, Math.min(Number(textOf(len)) || source.length, LONGEST_CODE))) : []
  },

  async jobNumber({ tx, table: { tbname }, gid, field, param: { len } }) {
    const datar: Datar = { tbname, M_action: 'ChaXunSum', matchObj: { gid }, projectObj: { [field]: 1 } }
    const { data = [] } = await read(tx, datar, allRecords)
    const taken = new Set(data.map((record) => jobNumberOf({ jobNum: record[field] })))
    return without(taken, staffNumbers(len))
  },
}

/** The greatest length of a code, and of the part of a name from which a code is made. */
const LONGEST_CODE = 50

function* singly(lists: Iterable<string[]>) {
  for (const codes of lists) yield* codes
}

function* without(taken: Set<unknown>, numbers: Iterable<string>) {
  for (const number of numbers) if (!taken.has(number)) yield number
}

function searchForFree({ tx, table: { tbname, columns }, gid, field, viewOf = allRecords }: FieldToNumber) {
  const column = columns.find(({ id }) => id === field)!
  const keyOf = (number: unknown) => asStored(column, number)
  return async (some: string[]) => {
    const matchObj = { gid, [field]: { $in: some.map(keyOf) } }
    const datar: Datar = { tbname, M_action: 'ChaXunSum', matchObj, projectObj: { [field]: 1 } }
    const { data = [] } = await read(tx, datar, viewOf)
    const taken = new Set(data.map((one) => keyOf(one[field])))
    return some.filter((one) => !taken.has(keyOf(one)))
  }
}

/** The number to show on a new form. A colleague who saves first may still get it. */
export async function nextFreeNumber(
  target: FieldToNumber,
  name: NumberGenerator,
  taken: unknown,
): Promise<NextNumber> {
  await loadPinyin()
  const numbers = await generators[name](target)
  const takenNumbers = new Set([taken].flat().map(textOf))
  return {
    number: await new FreeNumbers(numbers, searchForFree(target)).next(takenNumbers),
    isMade: !(Array.isArray(numbers) && !numbers.length),
  }
}

/** The numbers of these generators don't depend on the record: records that are stored together share one source. */
const INDEPENDENT: NumberGenerator[] = ['formCodeNumber', 'jobNumber']

/** Gives numbers to a record without lines. `generated` names the fields that the user has not typed himself. */
export async function numbersFor(
  tx: Database,
  tbname: string,
  record: Doc,
  generated: unknown,
  batch = new Batch(),
): Promise<Doc> {
  const options = placeOf(tbname)?.data.tb_options
  if (!options || !Array.isArray(generated) || !generated.length) return {}
  const table = { tbname, title: options.tbname, columns: options.columns }
  return giveNumbers(tx, table, record.gid, { ...record, [GENERATED_KEY]: generated }, { batch })
}

/**
 * Returns new numbers for fields that the form has not filled, or whose number a colleague's record already has.
 * Numbers that the user has typed stay.
 */
export async function giveNumbers(
  tx: Database,
  table: NumberedTable,
  gid: string,
  record: Doc,
  { fillsReadOnly = false, batch = new Batch() } = {},
) {
  const numbers: Doc = {}
  const generated: unknown[] = Array.isArray(record[GENERATED_KEY]) ? record[GENERATED_KEY] : []
  const columns = table.columns.filter(
    (column) => numberingOf(column) && (generated.includes(column.id) || (fillsReadOnly && column.readOnly)),
  )
  if (!columns.length) return numbers
  await loadPinyin()
  await batch.once(`turn ${gid}`, () => waitForTurn(tx, table.tbname, gid))
  for (const column of columns) {
    const field = column.id
    const { name, param = {} } = numberingOf(column)!
    const target = { tx, table, gid, field, param, record }
    const freeAmong = searchForFree(target)
    if (record[field] && (await freeAmong([record[field]])).length) continue
    const takenNumbers = batch.numbersIn(field)
    const startSearch = async () => new FreeNumbers(await generators[name](target), freeAmong)
    const source = await (INDEPENDENT.includes(name) ? batch.once(`${field} ${gid}`, startSearch) : startSearch())
    const number = await source.next(takenNumbers)
    if (!number) continue
    numbers[field] = number
    takenNumbers.add(number)
  }
  return numbers
}
