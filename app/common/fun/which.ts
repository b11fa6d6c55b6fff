/** Says of which records a question is: one by what its card shows first, several by their number. */
import type { Doc } from '#model/request.ts'
import type { CardSlot, TableOptions } from '#model/table.ts'
import { cellText } from './texts.ts'

const ENOUGH = 3

export function which(records: Doc[], table?: TableOptions): string {
  const [record] = records
  if (records.length === 1 && record && table) return nameOf(record, table) || '共 1 条'
  return `共 ${records.length} 条`
}

/** The title and the first lines of the card; a line of a voucher is called by the goods that it names. */
function nameOf(record: Doc, { listMode, columns }: TableOptions): string {
  const textOf = ({ colname }: CardSlot) =>
    typeof record[colname] === 'object' || colname === 'images'
      ? ''
      : cellText(
          record[colname],
          columns.find(({ id }) => id === colname),
        )
  const slots = listMode.filter((_, place) => place === 1 || place > 3)
  const texts = [String(record.productId?.name ?? ''), ...slots.map(textOf)]
  return [...new Set(texts.filter(Boolean))].slice(0, ENOUGH).join(' ')
}
