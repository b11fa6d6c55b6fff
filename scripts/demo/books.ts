/** A company's books on a server, and what is known of them while they are written. */
import { linesOf, placeOf } from '#app/tables.ts'
import type { Datar, Doc } from '#model/request.ts'
import type { TableOptions } from '#model/table.ts'
import { numbering } from './numbers.ts'
import { linesOfRow, recordOf, sums } from './record.ts'
import type { Session } from './session.ts'
import type { Row, Sheet } from './sheet.ts'

const optionsOf = (tbname: string) => placeOf(tbname)!.data.tb_options!

export class Books {
  private readonly known = new Map<string, Doc[]>()

  /** `owner` may write everything in the company `gid`. */
  constructor(
    readonly owner: Session,
    readonly gid: string,
    people: Doc[],
  ) {
    this.known.set('uni-id-users', people)
  }

  all(tbname: string): Doc[] {
    return this.known.get(tbname) ?? []
  }

  /** The record that a name stands for: its own key, or what its first column says. */
  find(tbname: string, name: unknown): Doc | undefined {
    const first = optionsOf(tbname).columns[0]!.id
    return this.all(tbname).find((record) => record.key === name || record[first] === name)
  }

  get(tbname: string, name: unknown): Doc {
    const record = this.find(tbname, name)
    if (!record) throw new Error(`${tbname}: “${name}” is not in the books`)
    return record
  }

  /** Reads what the company has of a table already, such as the rows that every company starts with. */
  async read(tbname: string) {
    const { data = [] } = await this.owner.ask({ tbname, M_action: 'ChaXunSum', matchObj: { gid: this.gid } })
    this.known.set(tbname, data)
    return data
  }

  async write({ tbname, rows }: Sheet, writer = this.owner) {
    const options = optionsOf(tbname)
    const size = dependOnEachOther(tbname, options) ? 1 : 200
    for (let at = 0; at < rows.length; at += size) {
      const batch = rows.slice(at, at + size)
      const records = batch.map((row) => this.record(row, tbname, options))
      await this.store(tbname, records, writer)
      await this.writeLines(batch, records, tbname, writer)
    }
  }

  private record(row: Row, tbname: string, options: TableOptions): Doc {
    const record = recordOf(row, options.columns, this, this.startRow(row, tbname))
    if (row.detail) Object.assign(record, sums(linesOfRow(row, tbname, this), row.discount), { detail: '' })
    const contact = this.all('T_groupBook').find(({ _id }) => _id === record.supplier_fid)
    for (const { id, funs = [] } of options.columns) {
      const number = funs.find(({ name }) => numbering[name])
      const place = { id, options, before: this.all(tbname), contact, param: number?.param ?? {} }
      if (number && !record[id]) record[id] = numbering[number.name]!(record, place)
    }
    return record
  }

  /** Every company starts with some rows; where the books say more about a name or its person, the row is changed. */
  private startRow(row: Row, tbname: string) {
    const { defaultData, tb_options } = placeOf(tbname)!.data
    const name = tb_options!.columns[0]!.id
    const person = `${name}_fid`
    const isSame = (one: Doc) => one[name] === row[name] || (row[person] && one[person] === row[person])
    return defaultData ? this.all(tbname).find(isSame) : undefined
  }

  private async writeLines(rows: Row[], records: Doc[], tbname: string, writer: Session) {
    const described = linesOf(placeOf(tbname)!.route)
    const lines = rows.flatMap((row, at) => {
      const sid = records[at]!._id
      return row.detail ? linesOfRow(row, tbname, this).map((line) => ({ ...line, sid })) : []
    })
    if (!lines.length) return
    await this.add(described!.tbname, lines, writer)
    this.moveStock(lines, described!.symbols === '-' ? -1 : 1)
  }

  private async store(tbname: string, records: Doc[], writer: Session) {
    for (const record of records.filter(({ _id }) => _id)) {
      await this.change(tbname, record)
      Object.assign(
        this.all(tbname).find(({ _id }) => _id === record._id)!,
        record,
      )
    }
    const added = records.filter(({ _id }) => !_id)
    if (added.length) await this.add(tbname, added, writer)
  }

  private async add(tbname: string, records: Doc[], writer: Session) {
    const contentObj = records.map(({ key: _, uid: __, ...record }) => ({ ...record, gid: this.gid }))
    const { ids = [] } = await writer.ask({ tbname, M_action: 'TianJia', contentObj })
    records.forEach((record, at) => (record._id = ids[at]))
    this.known.set(tbname, [...this.all(tbname), ...records])
  }

  private change(tbname: string, { _id, key: _, ...contentObj }: Doc) {
    const datar: Datar = { tbname, M_action: 'XiuGai', matchObj: { _id, gid: this.gid }, contentObj }
    return this.owner.ask(datar)
  }

  private moveStock(lines: Doc[], sign: number) {
    for (const { productId, quantity } of lines) {
      const goods = this.all('T_Product').find(({ _id }) => _id === productId)
      if (goods) Object.assign(goods, { existCount: goods.existCount + sign * quantity, moved: true })
    }
  }

  /** Writes down what all movements have left of the goods. */
  async countStock() {
    for (const { _id, existCount } of this.all('T_Product').filter(({ moved }) => moved))
      await this.change('T_Product', { _id, existCount })
  }
}

/** Rows that name others of their table, or are numbered by those before them, are written one by one. */
const dependOnEachOther = (tbname: string, { columns }: TableOptions) =>
  columns.some(({ selTbname, funs = [] }) => selTbname === tbname || funs.some(({ name }) => numbering[name]))
