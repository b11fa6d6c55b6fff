/** Cells on their way to other programs, and what comes from there. */
import type { Column } from '#model/table.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { hideLoading, loading, modal } from '#app/kit/dialogs.ts'
import { later } from '#app/kit/life.ts'
import { asTable, fromTable, textsOf } from './blocks.ts'
import { valueOf } from '#app/fields/readings.ts'
import { blankRow } from './sheet.ts'
import type { Sheet } from './sheet.ts'
import { set } from './typing.ts'

/** More refused cells than these are only counted. */
const NAMED = 8
/** So many rows are filled at once: the phone answers in between, and its user sees how far it is. */
const AT_ONCE = 50

/** What was copied last: it holds the hidden columns too, while other programs give what their users see. */
let own = ''

export function copied({ block, grid }: Sheet) {
  const { x1, y1, x2, y2 } = block!
  return (own = asTable(textsOf(grid!.rows(y1, y2), grid!.options.columns, x1, x2)))
}

const isOwn = (text: string) => text.replaceAll('\r\n', '\n') === own

export async function paste(sheet: Sheet, text: string) {
  if (!text || !sheet.block) return
  const { x1, y1 } = sheet.block
  const grid = sheet.grid!
  const lines = fromTable(text)
  const missing = lines.length - grid.rows(y1).length
  const blank = Array.from({ length: Math.max(missing, 0) }, () => blankRow(sheet))
  if (blank.length) grid.put(grid.options.data.length, blank, true)

  const isOurs = isOwn(text)
  const places = placesFrom(x1, grid.options.columns, isOurs)
  const rows = grid.rows(y1).slice(0, lines.length)
  const refused = new Set<string>()
  const isLong = lines.length > AT_ONCE
  try {
    for (let at = 0; at < lines.length; at += AT_ONCE) {
      if (isLong) await show(`${at}/${lines.length}条`)
      const some = lines.slice(at, at + AT_ONCE)
      const answers = some.flatMap((line, down) => fill(sheet, rows[at + down]!, line, places, isOurs))
      for (const answer of await Promise.all(answers)) if (answer) refused.add(answer)
    }
  } finally {
    if (isLong) hideLoading()
  }
  grid.fit(rows)
  if (refused.size) await modal({ title: '这些内容没有填入', content: listed([...refused]), showCancel: false })
}

/** Resolves when it can be seen. */
function show(text: string) {
  loading(text)
  return new Promise<void>((resolve) => later(0, resolve))
}

/** Resolves for each cell why it was refused, an empty text when it was not. */
function fill(sheet: Sheet, row: Cells, line: string[], places: number[], isOurs: boolean) {
  const { grid } = sheet
  return line.slice(0, places.length).map(async (one, right) => {
    const x = places[right]!
    const column = grid!.options.columns[x]!
    const given = one.trim()
    // what is copied within the sheet brings cells along that nobody fills
    if (column.readOnly) return given && !isOurs ? `${column.title}：不能填写` : ''
    const value = valueOf(given, column)
    const isTaken = value !== undefined && !(await set(sheet, row, x, value))
    return isTaken || !given ? '' : `第${grid!.yOf(row) + 1}行 ${column.title}：${given}`
  })
}

const placesFrom = (first: number, columns: Column[], withHidden: boolean) =>
  columns.flatMap(({ hidden }, x) => (x >= first && (withHidden || !hidden) ? [x] : []))

const listed = (refused: string[]) =>
  [...refused.slice(0, NAMED), ...(refused.length > NAMED ? [`……共${refused.length}处`] : [])].join('\n')
