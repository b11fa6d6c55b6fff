/** The text on the poster by which the user shares records. */
import { FIRST_LINE, TITLE } from '#model/cards.ts'
import { isPartlyPaid } from '#model/open-records.ts'
import { worthOf } from '#model/posting.ts'
import type { Doc } from '#model/request.ts'
import type { TableOptions } from '#model/table.ts'
import { paperText } from '#app/common/text/texts.ts'

const MOST_RECORDS = 5

interface Words {
  headerText: string
  partText: string
}

export const wordsFor = (records: Doc | Doc[], table: TableOptions, areSums = false): Words =>
  Array.isArray(records) ? wordsForList(records, table, areSums) : wordsForRecord(records, table)

/** Debts and other sums change with each payment. So the text says what each number is, and when it was reckoned. */
function wordsForList(records: Doc[], { tbname, listMode, columns }: TableOptions, areSums: boolean): Words {
  const [title, first, second] = [TITLE, FIRST_LINE, FIRST_LINE + 1].map((place) => listMode[place]?.colname ?? '')
  // The text does not repeat the customer's name from the greeting. It also leaves out ids, such as `productId`.
  const titleInText = ['supplier', 'productId'].includes(title) ? '' : title
  const textOf = (record: Doc, field: string) =>
    paperText(
      record[field],
      columns.find(({ id }) => id === field),
    )
  const say = (record: Doc, field: string | undefined, end: string) => {
    const text = field && textOf(record, field)
    const label = areSums && listMode.find(({ colname }) => colname === field)?.cnColName
    return text ? (label || '') + text + end : ''
  }
  const texts = records
    .slice(0, MOST_RECORDS)
    .map((one, at) => say(one, titleInText, at ? ',' : ' ') + say(one, first, ',') + say(one, second, ';'))
  const begin = title ? '这是 ' : `${tbname} 已经完成！`
  return {
    headerText: title === 'supplier' ? `嗨，${records[0]!.supplier ?? ''}:` : '嗨，小主:',
    partText: `${begin}${texts.join('')}等的 ${tbname} 记录，${areSums ? `统计时间 ${textOf(records[0]!, 'up_time')}，` : ''}请查收！`,
  }
}

function wordsForRecord(record: Doc, { tbname }: TableOptions): Words {
  const usualWords = { headerText: '嗨，小主:', partText: `${tbname} 已经完成！` }
  const { detail, supplier, orderNums, names, rest } = record
  const worth = worthOf(record)
  if (!detail) return usualWords
  const beginning = orderNums ? `${orderNums} ${usualWords.partText}` : usualWords.partText
  return {
    headerText: supplier ? `嗨，${supplier}:` : usualWords.headerText,
    partText: `${beginning}${names ?? ''}等，共${detail.length}项${worth === undefined ? '' : `, 合计金额${worth || 0}元`}${isPartlyPaid(record) ? `，未结${rest}元` : ''}。`,
  }
}
