/** Lists whose rows are sums over many records: no such record is stored, so what is shown is what is handed on. */
import type { Doc } from '#model/request.ts'
import type { CardSlot } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { cardText } from '#app/common/text/texts.ts'

export const showsSums = (fa: PageData) =>
  Boolean(fa.showsSums || (fa.zuvEvt1 && fa.zuvEvt1.datar.M_action.startsWith('ChaXunFL')))

const isShown = ({ colname, cnColName }: CardSlot) => Boolean(colname && cnColName) && colname !== 'images'

/** What the cards say, as rows: their titles first. */
export function cardRows(records: Doc[], fa: PageData): string[][] {
  const { columns, listMode } = fa.tb_options!
  const slots = listMode.filter(isShown)
  const columnOf = ({ colname }: CardSlot) => columns.find(({ id }) => id === colname)
  const cells = (record: Doc) => slots.map((slot) => cardText(record[slot.colname], columnOf(slot)))
  return [slots.map(({ cnColName }) => cnColName.replace(/[:：]$/, '')), ...records.map(cells)]
}
