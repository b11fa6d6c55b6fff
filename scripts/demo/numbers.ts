/** Numbers and codes as the app gives them, by the name of the column's check. */
import { pinyin } from 'pinyin-pro'
import { chinaParts } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import type { TableOptions } from '#model/table.ts'

interface Place {
  options: TableOptions
  /** The table's records so far. */
  before: Doc[]
  /** The contact that the record names. */
  contact?: Doc
  param: Record<string, any>
}

const initials = (text: string) =>
  pinyin(text, { pattern: 'first', toneType: 'none', type: 'array' }).join('').toUpperCase()
const two = (part: number) => String(part % 100).padStart(2, '0')

export const numbering: Record<string, (record: Doc, place: Place) => string> = {
  formCodeNumber(record, { options, before }) {
    const { year, month } = chinaParts(record.register_date)
    return `${initials(options.tbname)}${two(year)}${two(month)}${1001 + before.length}`
  },
  supplierCodeNumber(record, { before, contact }) {
    const earlier = before.filter((one) => one.supplier_fid === record.supplier_fid)
    return contact ? `${contact.groupCode}-${1001 + earlier.length}` : ''
  },
  EngCodeNumber(record, { options, param }) {
    const source = options.columns.find(({ title }) => title === param.codeCnName)!
    return initials(record[source.id]).padEnd(param.len, '0')
  },
}
