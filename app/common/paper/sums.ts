/** A printed list shows what its cards show. So does an exported list of sums, such as the debts of customers. */
import { restHint } from '#model/open-records.ts'
import type { Doc } from '#model/request.ts'
import type { CardSlot, Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { referredInWords } from '#app/common/record/describe.ts'
import { paperText } from '#app/common/text/texts.ts'

export const showsSums = (fa: PageData) =>
  Boolean(fa.showsSums || (fa.zuvEvt1 && fa.zuvEvt1.datar.M_action.startsWith('ChaXunFL')))

/** The heading of prints, posters and links: the name of the table, or for a list of sums the title of its page. */
export const headlineOf = (fa: PageData): string => (showsSums(fa) ? fa.config.title : fa.tb_options!.tbname)

const isShown = ({ colname, cnColName }: CardSlot) => Boolean(colname && cnColName) && colname !== 'images'

export function cardRows<Cell = string>(
  records: Doc[],
  fa: PageData,
  cellFor = (text: string, _column?: Column) => text as Cell,
): (Cell | string)[][] {
  const { columns, listMode } = fa.tb_options!
  const slots = listMode.filter(isShown)
  const columnOf = ({ colname }: CardSlot) => columns.find(({ id }) => id === colname)
  const textIn = (record: Doc, slot: CardSlot) => {
    if (slot.colname === 'productId') return referredInWords(record, fa)
    const text = paperText(record[slot.colname], columnOf(slot))
    const rest = slot.colname === 'dueAmount' && restHint(record, slot.colname)
    return rest ? `${text}（${rest}）` : text
  }
  const cells = (record: Doc) => slots.map((slot) => cellFor(textIn(record, slot), columnOf(slot)))
  return [slots.map(({ cnColName }) => cnColName.replace(/[:：]$/, '')), ...records.map(cells)]
}
