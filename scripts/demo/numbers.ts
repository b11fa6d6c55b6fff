/**
 * Gives records their numbers as the server does. But the month in a number is that of the record's date, not the
 * present one, since the demo books go back for weeks. Columns name these rules in `funs`.
 */
import type { Doc } from '#model/request.ts'
import { initialsOf } from '#model/pinyin.ts'
import type { TableOptions } from '#model/table.ts'
import { documentNumbers, letterCodes, partnerNumbers } from '#cloud/posting/number-candidates.ts'

interface FieldToNumber {
  id: string
  options: TableOptions
  /** The records that the table has so far, in the order of their numbers. */
  storedRecords: Doc[]
  contact?: Doc
  param: Record<string, any>
}

export const numbering: Record<string, (record: Doc, target: FieldToNumber) => string> = {
  formCodeNumber: ({ register_date }, { id, options, storedRecords }) =>
    documentNumbers(initialsOf(options.tbname), storedRecords.at(-1)?.[id], register_date).next().value,

  supplierCodeNumber(record, { storedRecords, contact }) {
    const earlier = storedRecords.filter((one) => one.supplier_fid === record.supplier_fid)
    return contact ? partnerNumbers(contact.groupCode, earlier.length).next().value : ''
  },

  EngCodeNumber(record, { options, param }) {
    const source = options.columns.find(({ title }) => title === param.codeCnName)!
    return letterCodes(initialsOf(record[source.id]), param.len)[0]!
  },
}
