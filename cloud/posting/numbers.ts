/** Gives a new voucher its numbers: those that its form shows, or the next that no stored voucher has. */
import { now } from '#model/clock.ts'
import { documentNumbers, firstFree, GENERATED_KEY, partnerNumbers } from '#model/numbers.ts'
import { isNumbered, numberingOf } from '#model/posting.ts'
import { initialsOf, loadPinyin } from '#model/pinyin.ts'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { count, findOne, read, sql, type Database } from '#cloud/store/index.ts'
import type { Voucher } from './vouchers.ts'

interface Place {
  tx: Database
  voucher: Voucher
  gid: string
  field: string
  record: Doc
}

/** The numbers that may be given, the best first; undefined when none can be made. */
type Numbers = (place: Place) => Promise<Iterable<string> | undefined>

const generators: Record<string, Numbers> = {
  async formCodeNumber({ tx, voucher: { tbname, title }, gid, field }) {
    await loadPinyin()
    const initials = initialsOf(title)
    const matchObj = { gid, register_date: { $ne: '' }, [field]: { $ne: '' } }
    const asked = { tbname, M_action: 'Max' as const, matchObj, projectObj: { [field]: 1, register_date: 1 } }
    const { data = [] } = await read(tx, asked, async () => ({ rows: {} }))
    return initials ? documentNumbers(initials, data[0]?.[field], now()) : undefined
  },

  async supplierCodeNumber({ tx, voucher: { tbname }, gid, record: { supplier_fid } }) {
    const partner = await findOne(tx, 'T_groupBook', { _id: supplier_fid, gid })
    return partner?.groupCode && partnerNumbers(partner.groupCode, await count(tx, tbname, { gid, supplier_fid }))
  },
}

/** Answers the fields to change. From here to the end of the transaction nobody else gives numbers of this table. */
export async function giveNumbers(tx: Database, voucher: Voucher, gid: string, record: Doc): Promise<Doc> {
  const numbers: Doc = {}
  const generated = Array.isArray(record[GENERATED_KEY]) ? record[GENERATED_KEY] : []
  const columns = voucher.columns.filter((column) => isOurs(column, generated))
  if (!columns.length) return numbers
  await tx.query(sql`select pg_advisory_xact_lock(hashtextextended(${JSON.stringify([voucher.tbname, gid])}::text, 0))`)
  for (const column of columns) {
    const field = column.id
    const isTaken = async (number: unknown) => Boolean(await findOne(tx, voucher.tbname, { gid, [field]: number }))
    if (record[field] && !(await isTaken(record[field]))) continue
    const candidates = await generators[numberingOf(column)!]!({ tx, voucher, gid, field, record })
    if (candidates) numbers[field] = await firstFree(candidates, isTaken)
  }
  return numbers
}

/** A number that people may type is theirs, unless its form says that it was made. */
const isOurs = (column: Column, generated: unknown[]) =>
  isNumbered(column) && (column.readOnly || generated.includes(column.id))
