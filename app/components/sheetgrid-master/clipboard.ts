/** Cells on their way to other programs, and what comes from there. */
import type { Column } from '#model/table.ts'
import { modal } from '#app/kit/dialogs.ts'
import { asTable, fromTable, textsOf } from './blocks.ts'
import { valueOf } from '#app/fields/readings.ts'
import { blankRow } from './sheet.ts'
import type { Sheet } from './sheet.ts'
import { set } from './typing.ts'

/** More refused cells than these are only counted. */
const NAMED = 8

/** What was copied last: it holds the hidden columns too, while other programs give what their users see. */
let own = ''

export const copied = ({ block, grid }: Sheet) => (own = asTable(textsOf(block!, grid!.options)))

const isOwn = (text: string) => text.replaceAll('\r\n', '\n') === own

export async function paste(sheet: Sheet, text: string) {
  if (!text || !sheet.block) return
  const { x1, y1 } = sheet.block
  const { columns, data } = sheet.grid!.options
  const lines = fromTable(text)
  const missing = y1 + lines.length + 1 - data.length
  const blank = Array.from({ length: Math.max(missing, 0) }, () => blankRow(sheet))
  if (blank.length) sheet.grid!.put(data.length, blank, true)

  const isOurs = isOwn(text)
  const places = placesFrom(x1, columns, isOurs)
  const answers = lines.flatMap((line, down) =>
    line.slice(0, places.length).map(async (one, right) => {
      const column = columns[places[right]!]!
      const given = one.trim()
      // what is copied within the sheet brings cells along that nobody fills
      if (column.readOnly) return given && !isOurs ? `${column.title}：不能填写` : ''
      const value = valueOf(given, column)
      const isTaken = value !== undefined && !(await set(sheet, data[y1 + down]!, places[right]!, value))
      return isTaken || !given ? '' : `第${y1 + down + 1}行 ${column.title}：${given}`
    }),
  )
  const refused = [...new Set(await Promise.all(answers))].filter(Boolean)
  sheet.grid!.fit(data.slice(y1, y1 + lines.length))
  if (refused.length) await modal({ title: '这些内容没有填入', content: listed(refused), showCancel: false })
}

const placesFrom = (first: number, columns: Column[], withHidden: boolean) =>
  columns.flatMap(({ hidden }, x) => (x >= first && (withHidden || !hidden) ? [x] : []))

const listed = (refused: string[]) =>
  [...refused.slice(0, NAMED), ...(refused.length > NAMED ? [`……共${refused.length}处`] : [])].join('\n')
