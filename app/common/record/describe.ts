/** Names records in a dialog, before a deletion for example: one by the first lines of its card, several by a count. */
import { isNumeric } from '#model/amount.ts'
import { FIRST_LINE, TITLE } from '#model/cards.ts'
import type { Doc } from '#model/request.ts'
import type { CardSlot } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { referredBy } from './referred.ts'
import { cardText, paperText } from '#app/common/text/texts.ts'

const MOST_TEXTS = 3

export function describeRecords(records: Doc[], fa?: PageData, inWords = cardText): string {
  const [record] = records
  return (records.length === 1 && record && fa?.tb_options && nameOf(record, fa, inWords)) || `共 ${records.length} 条`
}

/** An approval holds only the id of the leave or loan. On paper this text takes its place, such as who asked for what. */
export function referredInWords({ productId }: Doc, fa: PageData): string {
  const referred = referredBy(fa, productId)
  return referred?.page?.tb_options ? describeRecords([referred.record], referred.page, paperText) : ''
}

function nameOf(record: Doc, fa: PageData, inWords: typeof cardText): string {
  const { listMode, columns } = fa.tb_options!
  const textOf = ({ colname, cnColName, checked }: CardSlot) => {
    const value = record[colname]
    if (typeof value === 'object' || ['images', 'productId'].includes(colname)) return ''
    const column = columns.find(({ id }) => id === colname)
    const text = inWords(value, column)
    // the user would not know what a number without its title stands for
    return checked && isNumeric(text) ? `${cnColName}:${text}` : text
  }
  const slots = listMode.filter((_, place) => place === TITLE || place >= FIRST_LINE)
  const texts = [nameOfReferred(record, fa), ...slots.map(textOf)]
  return [...new Set(texts.filter(Boolean))].slice(0, MOST_TEXTS).join(' ')
}

/** The name of the record to which this one refers, such as the person who has made an application. */
function nameOfReferred(record: Doc, fa: PageData): string {
  const { record: referred = {}, page } = referredBy(fa, record.productId) ?? {}
  return String(referred.name || referred[page?.tb_options?.listMode[TITLE]?.colname ?? ''] || '')
}
