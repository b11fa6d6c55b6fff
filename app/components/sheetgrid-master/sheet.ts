/** What the sheet keeps, and how its files see it. */
import { markRaw } from 'vue'
import { now } from '#model/clock.ts'
import { heads } from '#app/words/heads.ts'
import type { Doc, Filter } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { stored } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import type { Life } from '#app/kit/life.ts'
import type { PageHandle } from '#app/kit/PageHost.vue'
import { isEmpty } from '#app/fields/words.ts'
import type { Block, Grid, Spot } from './grid.ts'
import { start as history } from './history.ts'
import type { Step } from './history.ts'

/** The page's own arithmetic, called after each change. Saving waits for what it returns. */
export type Calculate = (x1: number, y1: number, x2: number, y2: number, grid: Grid) => unknown

/** A cell by its row, which may stand elsewhere by now. */
export interface Place {
  row: Cells
  x: number
}

/** The cell in which the user is typing. */
export interface Typing extends Place {
  old: unknown
  step: Step
  /** The typed text of a date or a choice, which is read when it is complete. */
  words?: string
}

/** What keys do: go from cell to cell, replace what stands in the selected one, or change it. */
export type Mode = 'selects' | 'replaces' | 'edits'

/** Records by their ids, in their order. Some are in the sheet already. */
export interface Listed {
  ids: string[]
  isLoad: 'loading' | 'more' | 'noMore'
  /** The text for which the server is still searching. */
  asked?: string
}

export const start = () => ({
  show: false,
  grid: null as Grid | null,

  matchObj: '' as Filter | '',
  isLoad: 'loading' as 'loading' | 'more' | 'noMore',
  loadMore: true, // false while rows are on their way
  failed: false,
  /** The page that is on its way. */
  arriving: markRaw(Promise.resolve()) as Promise<unknown>,
  /** The table in the order that the user has chosen, and what his search has found. */
  order: undefined as Listed | undefined,
  found: undefined as Listed | undefined,
  /** How far the loading of all records is, for a file or a printer. */
  fetching: undefined as { done: number; all: number; isStopped: boolean } | undefined,
  excelin: false, // the user has imported rows: no further ones are loaded
  storage: false,
  StoCount: 0, // so many rows the phone stores when the page closes
  tbData: [] as Doc[],

  block: undefined as Block | undefined,
  /** Where the selection begins, and where it has been drawn to. */
  ends: undefined as { from: Spot; to: Spot } | undefined,
  /** The cell that the bar shows. For another cell `turn` rises, and the bar gets a new field. */
  shown: undefined as Place | undefined,
  turn: 0,
  /** The address of the selected cells. `ex` and `ey` are column and row of a single one. */
  cellXY: '',
  cellValue: '',
  ex: '' as number | '',
  ey: '' as number | '',
  /** The record of the selected row, and why it was not saved. */
  record: {} as Doc,
  reason: '',
  /** The address that was selected a moment ago, for double taps. */
  justSelected: '',

  typing: undefined as Typing | undefined,
  /** The new row that the user has begun last. */
  begun: undefined as Cells | undefined,
  mode: 'selects' as Mode,
  /** The user has a mouse or a keyboard, and no screen keyboard that would open with each cell. */
  hasKeys: false,
  history: history(),
  /** Cells are being pasted: the page's own arithmetic waits for the last one. */
  isPasting: false,
  /** Checks, searches and pasted cells for which saving waits. */
  unfinished: markRaw(Promise.resolve()) as Promise<unknown>,
  /** Something was not pasted, since its rows could not be loaded. */
  isPasteLost: false,

  saveDate: now(),
  /** The last save has got no answer. */
  isUnanswered: false,
  errmsgTest: '', // the rows that were not saved, each with the reason
  type: 'bottom' as const, // the edge of the screen from which the list of columns opens
})

export type Sheet = ReturnType<typeof start> & {
  fa: PageData
  calculateData?: Calculate
  $life: Life
  $page: PageHandle
}

/** Saving waits for this work, whatever becomes of it. */
export function delaySaving<Work>(sheet: Sheet, work: Work): Work {
  sheet.unfinished = markRaw(Promise.all([sheet.unfinished, Promise.resolve(work).catch(console.error)]))
  return work
}

/** The filter for the records that the sheet shows. */
export const ownerOf = ({ fa }: Sheet): Filter => ({ [fa.mainID]: fa.optionid })

/** Why rows were not saved, and because of which cell, if that is known. */
export const refusals = new WeakMap<Cells, { reason: string; x: number }>()

export const recordOf = ({ grid }: Sheet, row: Cells): Doc =>
  Object.fromEntries(grid!.options.columns.map(({ id }, x) => [id, row[x]]))

/** Writes values by their column ids, without a check. `step` can take them back. */
export function put({ grid }: Sheet, row: Cells, values: Doc, step?: Step) {
  grid!.options.columns.forEach(({ id }, x) => {
    if (!(id in values)) return
    step?.note(row, x)
    row[x] = values[id] ?? ''
  })
  grid!.refresh([row])
}

/** Writes what the server has stored, which needs no saving. */
export function putStored(sheet: Sheet, row: Cells, values: Doc) {
  put(sheet, row, values)
  const before = stored.get(row)
  if (!before) return
  sheet.grid!.options.columns.forEach(({ id }, x) => {
    if (id in values) before.cells[x] = values[id] ?? ''
  })
}

const alike = (one: unknown, other: unknown) =>
  one === other ||
  (isEmpty(one) && isEmpty(other)) ||
  (typeof one === 'object' || typeof other === 'object'
    ? JSON.stringify(one) === JSON.stringify(other)
    : String(one) === String(other))

/** Whether the cell is still to be saved. */
export const differs = (row: Cells, x: number) => !alike(row[x], stored.get(row)?.cells[x])

export const isChanged = (row: Cells) => row.some((_, x) => differs(row, x))

/** The values of a row that are still to be saved. */
export function changesOf({ grid }: Sheet, row: Cells): Doc {
  const { columns } = grid!.options
  return Object.fromEntries(columns.flatMap(({ id }, x) => (differs(row, x) ? [[id, row[x]]] : [])))
}

export const blankRow = ({ grid }: Sheet): Cells => grid!.options.columns.map(() => '')

/** The field with the id of the record that a column names. */
export const referenceOf = ({ id }: Column) => `${id}_fid`

/** Writes the id of the record that a cell names. The hidden column for it is added with the first one. */
export function putReference(
  sheet: Sheet,
  row: Cells,
  column: Column,
  id: unknown,
  step?: Step,
  field = referenceOf(column),
) {
  const { columns } = sheet.grid!.options
  const before = (one: Cells) => stored.get(one)?.record[field] ?? ''
  if (!columns.some((one) => one.id === field)) {
    if (isEmpty(id) && isEmpty(before(row))) return
    const reference = { type: 'text', title: `${column.title}FID`, width: '100', id: field }
    const flags = { hidden: false, readOnly: true, isEdit: false, isPrint: false }
    sheet.grid!.append({ ...reference, ...flags }, before)
    // what is stored needs no saving
    for (const one of sheet.grid!.options.data) stored.get(one)?.cells.push(before(one))
    sheet.fa.headArr = heads(columns)
  }
  put(sheet, row, { [field]: id }, step)
}
