/** What a poster says of the records that it shares. */
import type { Doc } from '#model/request.ts'
import type { TableOptions } from '#model/table.ts'
import { paperText } from '#app/common/text/texts.ts'

const MOST = 5

interface Words {
  headerText: string
  partText: string
}

export const wordsFor = (records: Doc | Doc[], table: TableOptions): Words =>
  Array.isArray(records) ? ofList(records, table) : ofRecord(records, table)

function ofList(records: Doc[], { tbname, listMode, columns }: TableOptions): Words {
  const [title, first, second] = [1, 4, 5].map((place) => listMode[place]?.colname ?? '')
  const named = title === 'supplier' ? '' : title
  const say = (record: Doc, field: string | undefined, end: string) => {
    const text =
      field &&
      paperText(
        record[field],
        columns.find(({ id }) => id === field),
      )
    return text ? text + end : ''
  }
  const texts = records
    .slice(0, MOST)
    .map((one, at) => say(one, named, at ? ',' : ' ') + say(one, first, ',') + say(one, second, ';'))
  const begin = title ? '这是 ' : `${tbname} 已经完成！`
  return {
    headerText: title === 'supplier' ? `嗨，${records[0]!.supplier ?? ''}:` : '嗨，小主:',
    partText: `${begin}${texts.join('')}等的 ${tbname} 记录，请查收！`,
  }
}

function ofRecord(record: Doc, { tbname }: TableOptions): Words {
  const plain = { headerText: '嗨，小主:', partText: `${tbname} 已经完成！` }
  const { detail, supplier, orderNums, names, amount } = record
  if (!detail) return plain
  const done = orderNums ? `${orderNums} ${plain.partText}` : plain.partText
  return {
    headerText: supplier ? `嗨，${supplier}:` : plain.headerText,
    partText: `${done}${names ?? ''}等，共${detail.length}项${amount === undefined ? '' : `, 合计金额${amount ?? 0}元`}。`,
  }
}
