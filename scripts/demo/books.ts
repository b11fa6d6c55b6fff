/** Writes the rows of the demo books to a server, and remembers the records: later rows refer to them by name. */
import { randomUUID } from 'node:crypto'
import { lineTableAt, placeOf } from '#app/tables.ts'
import type { Doc } from '#model/request.ts'
import type { TableOptions } from '#model/table.ts'
import { bringUpToDate, prepareSave, type Saved } from '#model/voucher.ts'
import { numbering } from './numbers.ts'
import { lineOf, recordOf, sums } from './record.ts'
import type { Session } from './session.ts'
import type { Row, Sheet } from './sheet.ts'

const optionsOf = (tbname: string) => placeOf(tbname)!.data.tb_options!

export class Books {
  private readonly records = new Map<string, Doc[]>()
  private readonly recordsByKey = new Map<string, Doc>()

  constructor(
    readonly owner: Session,
    readonly gid: string,
    people: Doc[],
    /** The addresses of the uploaded pictures, by their file names. */
    private readonly pictures: Record<string, string>,
  ) {
    this.records.set('uni-id-users', people)
  }

  all(tbname: string): Doc[] {
    return this.records.get(tbname) ?? []
  }

  /** Finds a record by the `key` of its row, or by its first column. */
  find(tbname: string, name: unknown): Doc | undefined {
    const first = optionsOf(tbname).columns[0]!.id
    return this.recordsByKey.get(`${tbname} ${name}`) ?? this.all(tbname).find((record) => record[first] === name)
  }

  get(tbname: string, name: unknown): Doc {
    const record = this.find(tbname, name)
    if (!record) throw new Error(`${tbname}: “${name}” is not in the books`)
    return record
  }

  async readExisting(tbname: string) {
    const { data = [] } = await this.owner.ask({ tbname, M_action: 'ChaXunSum', matchObj: { gid: this.gid } })
    this.records.set(tbname, data)
    return data
  }

  async write({ tbname, rows }: Sheet, writer = this.owner) {
    if (rows.some(({ detail }) => detail)) for (const row of rows) await this.saveVoucher(row, tbname, writer)
    else await this.store(rows, tbname, writer)
  }

  /** Saves a record with its lines, as forms do: the server then changes stock and debts as well. */
  private async saveVoucher(row: Row, tbname: string, writer: Session) {
    const lineTable = lineTableAt(placeOf(tbname)!.route)!
    const detail = row.detail!.map((line) => lineOf({ register_date: row.register_date, ...line }, lineTable, this))
    const record = { ...this.makeRecord(row, tbname), ...sums(detail, row.discount), detail }
    const saved = await writer.call<Saved>('setSave', { tbname, gid: this.gid, ...prepareSave(record, randomUUID) })
    bringUpToDate(record, record, saved)
    await this.setDates(tbname, [record], row, writer)
    await this.setDates(lineTable.tbname, detail, row, writer)
    this.remember(tbname, [row], [record])
    this.remember(lineTable.tbname, row.detail!, detail)
  }

  /** The server gives new records today's date, but these books go back for weeks. */
  private async setDates(tbname: string, records: Doc[], { register_date }: Row, { ask }: Session) {
    if (!register_date) return
    for (const [at, record] of records.entries()) {
      record.register_date = register_date + at
      const contentObj = { register_date: record.register_date }
      await ask({ tbname, M_action: 'XiuGai', matchObj: { _id: record._id, gid: this.gid }, contentObj })
    }
  }

  private async store(rows: Row[], tbname: string, writer: Session) {
    const size = dependOnEachOther(tbname, optionsOf(tbname)) ? 1 : 200
    for (let at = 0; at < rows.length; at += size) {
      const batch = rows.slice(at, at + size)
      const records = batch.map((row) => this.makeRecord(row, tbname))
      for (const { _id, ...contentObj } of records.filter(({ _id }) => _id))
        await writer.ask({ tbname, M_action: 'XiuGai', matchObj: { _id, gid: this.gid }, contentObj })
      const added = records.filter(({ _id }) => !_id)
      if (added.length) {
        const { ids = [] } = await writer.ask({ tbname, M_action: 'TianJia', contentObj: added })
        added.forEach((record, at) => (record._id = ids[at]))
      }
      this.remember(tbname, batch, records)
    }
  }

  private remember(tbname: string, rows: Row[], records: Doc[]) {
    const others = this.all(tbname).filter(({ _id }) => !records.some((record) => record._id === _id))
    this.records.set(tbname, [...others, ...records])
    rows.forEach(({ key }, at) => key && this.recordsByKey.set(`${tbname} ${key}`, records[at]!))
  }

  private makeRecord(row: Row, tbname: string): Doc {
    const options = optionsOf(tbname)
    const record: Doc = { ...recordOf(row, options.columns, this, this.startRecord(row, tbname)), gid: this.gid }
    record.images = this.pictures[record.images] ?? record.images
    const contact = this.all('T_groupBook').find(({ _id }) => _id === record.supplier_fid)
    for (const { id, funs = [] } of options.columns) {
      const number = funs.find(({ name }) => numbering[name])
      const target = { id, options, storedRecords: this.all(tbname), contact, param: number?.param ?? {} }
      if (number && !record[id]) record[id] = numbering[number.name]!(record, target)
    }
    return record
  }

  /**
   * Each new company starts with some records. Returns the one that has the same name as this row, or is about the same
   * person: the row then changes this record.
   */
  private startRecord(row: Row, tbname: string) {
    const { defaultData, tb_options } = placeOf(tbname)!.data
    const name = tb_options!.columns[0]!.id
    const person = `${name}_fid`
    const isSame = (one: Doc) => one[name] === row[name] || (row[person] && one[person] === row[person])
    return defaultData ? this.all(tbname).find(isSame) : undefined
  }
}

/** Whether rows of this table refer to each other, or are numbered one after the other. */
const dependOnEachOther = (tbname: string, { columns }: TableOptions) =>
  columns.some(({ selTbname, funs = [] }) => selTbname === tbname || funs.some(({ name }) => numbering[name]))
