/** Everything by which the user changes cells: typing, choosing, picking, clearing. */
import { markRaw } from 'vue'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { toast } from '#app/kit/dialogs.ts'
import { navigateTo } from '#app/kit/pages.ts'
import { answerOf } from '../type-master/answer.ts'
import { dataSet } from './changes.ts'
import type { Item } from './lookups.ts'
import { showRow, showValue } from './selection.ts'
import { blankRow, put, putReference, referenceOf, untilSettled } from './sheet.ts'
import type { Sheet } from './sheet.ts'

interface Place {
  row: Cells
  x: number
  column: Column
}

/** The single cell that is selected. */
function placeOf({ grid, ex, ey }: Sheet): Place | undefined {
  if (ex === '' || ey === '') return undefined
  const { columns, data } = grid!.options
  return { row: data[ey]!, x: ex, column: columns[ex]! }
}

/** The cell follows every key; what follows from its value waits until the user has finished. */
export function type(sheet: Sheet, value: unknown) {
  const place = placeOf(sheet)
  if (!place || place.column.readOnly) return
  const { row, x, column } = place
  sheet.typing ??= markRaw({ row, x, old: row[x] })
  write(sheet, row, { [column.id]: value })
}

/** The user has finished typing. */
export function settle(sheet: Sheet) {
  const { typing } = sheet
  sheet.typing = undefined
  if (typing && typing.row[typing.x] !== typing.old) tell(sheet, typing.row, follow(sheet, { ...typing, selectId: '' }))
}

function write(sheet: Sheet, row: Cells, fields: Doc) {
  const { data } = sheet.grid!.options
  // there is always an empty row left to type in
  if (row === data.at(-1)) sheet.grid!.put(data.length, [blankRow(sheet)], true)
  put(sheet, row, fields)
  showRow(sheet, row)
}

function follow(sheet: Sheet, change: { row: Cells; x: number; old: unknown; selectId: string }): Promise<string> {
  const work = dataSet(sheet, { ...change, value: change.row[change.x] }).finally(() => showRow(sheet, change.row))
  untilSettled(sheet, work)
  return work
}

/** The user learns why his value did not stay; one that does is seen in full. */
function tell(sheet: Sheet, row: Cells, work: Promise<string>) {
  void work.then((reason) => (reason ? toast(`${reason} 请重新输入！`) : sheet.grid!.fit([row])))
}

/** A change that is finished at once. Resolves why the value was put back, an empty text when it stays. */
export async function set(sheet: Sheet, row: Cells, x: number, value: unknown, selectId = ''): Promise<string> {
  const old = row[x]
  if (old === value && !selectId) return ''
  write(sheet, row, { [sheet.grid!.options.columns[x]!.id]: value })
  return follow(sheet, { row, x, old, selectId })
}

export function choose(sheet: Sheet, { value, id, adds }: Item) {
  const place = placeOf(sheet)
  if (!place || place.column.readOnly) return
  const old = sheet.typing?.old
  sheet.typing = undefined
  if (adds === undefined) return tell(sheet, place.row, set(sheet, place.row, place.x, value, id))
  // the words that found nobody do not stay
  if (old !== undefined) write(sheet, place.row, { [place.column.id]: old })
  void add(sheet, place, adds)
}

/** Opens the page that adds the missing record, and takes what it has added. */
async function add(sheet: Sheet, { row, x, column }: Place, text: string) {
  if (!column.goToURL) return toast('没有找到添加页面')
  const take = (answer: unknown) => {
    const [, , saved, named] = Array.isArray(answer) ? answer : []
    const value = saved ? saved[named] : answer
    if (typeof value === 'string' || typeof value === 'number')
      tell(sheet, row, set(sheet, row, x, value, saved?._id ?? ''))
  }
  const url = `${column.goToURL}${sheet.fa.optionid}&back=1&str=${encodeURIComponent(text)}`
  const hear = (event: string, payload: unknown) => event === 'someEvent' && take(payload)
  const answer = await answerOf(sheet, 'listEvent', () => navigateTo(url, hear))
  // a form that was left without saving hands back its bare record
  if (Array.isArray(answer)) take(answer)
}

/** Another page has picked a record: its fields, and what names it. */
export async function pick(sheet: Sheet, fields: Doc) {
  const place = placeOf(sheet)
  if (!place) return
  const { row, x } = place
  const old = row[x]
  write(sheet, row, fields)
  const selectId = fields[referenceOf(place.column)] ?? ''
  if (row[x] !== old) tell(sheet, row, follow(sheet, { row, x, old, selectId }))
  for (const [field, value] of Object.entries(fields))
    if (/_fids?$/.test(field)) await putReference(sheet, row, place.column, value, field)
  showValue(sheet)
}

export function clear(sheet: Sheet) {
  if (!sheet.block) return
  const { x1, y1, x2, y2 } = sheet.block
  const { columns } = sheet.grid!.options
  for (const row of sheet.grid!.rows(y1, y2))
    for (let x = x1; x <= x2; x++) if (!columns[x]!.readOnly && !columns[x]!.hidden) void set(sheet, row, x, '')
}
