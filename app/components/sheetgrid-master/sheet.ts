/** The data of the spreadsheet component (sheetgrid-master.vue), and functions that read and write its cells. */
import { markRaw } from 'vue'
import { now } from '#model/clock.ts'
import { heads } from '#app/words/heads.ts'
import type { Doc, Filter } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { storedRows } from '#app/common/sheet/sheetRows.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import type { Life } from '#app/kit/life.ts'
import type { PageHandle } from '#app/kit/PageHost.vue'
import { isEmpty } from '#app/fields/words.ts'
import type { Block, Grid, Spot } from './grid.ts'
import { emptyHistory } from './history.ts'
import type { Step } from './history.ts'

/** A page's own function, which computes other cells from the changed ones. Saving waits for the returned promise. */
export type Calculate = (left: number, top: number, right: number, bottom: number, grid: Grid) => unknown

/** A cell. It holds the row and not the row's number, which sorting may change. */
export interface Place {
  row: Cells
  x: number
}

export interface Typing extends Place {
  old: unknown
  step: Step
  /** The text that the user types for a date or a choice: it is read when he has finished. */
  words?: string
}

/** The user selects cells, types a new value in place of the old one, or changes the old one. */
export type Mode = 'selects' | 'replaces' | 'edits'

/** The ids of all records in the order of the sheet, or of the records that the user's search has found. */
export interface RecordIds {
  ids: string[]
  isLoad: 'loading' | 'more' | 'noMore'
  /** The text that the server is still searching for. */
  searchedText?: string
}

export const emptySheet = () => ({
  show: false,
  grid: null as Grid | null,

  matchObj: '' as Filter | '',
  isLoad: 'loading' as 'loading' | 'more' | 'noMore',
  loadMore: true, // false while rows are on their way
  failed: false,
  pageLoading: markRaw(Promise.resolve()) as Promise<unknown>,
  order: undefined as RecordIds | undefined,
  searchResult: undefined as RecordIds | undefined,
  /** The progress of loading records that the sheet still lacks, for example before it is printed. */
  fetching: undefined as { done: number; all: number; isStopped: boolean } | undefined,
  excelin: false, // true after an import, so that no further rows are loaded. No page offers imports yet.
  storage: false, // true only in the copy that the phone stores when the page closes
  StoCount: 0, // how many rows that copy has
  tbData: [] as Doc[],

  block: undefined as Block | undefined, // the selected cells
  ends: undefined as { from: Spot; to: Spot } | undefined, // where the user began and ended the selection
  /** The cell that the bar shows. When it changes, `barKey` rises, so that the bar gets a new field. */
  shown: undefined as Place | undefined,
  barKey: 0,
  /** For example "B3" or "A1:C4". `ex` and `ey` are the column and row of a single selected cell. */
  cellXY: '',
  cellValue: '',
  ex: '' as number | '',
  ey: '' as number | '',
  record: {} as Doc,
  reason: '', // why the selected row was not saved, or can't be
  justTapped: '', // the `cellXY` of the last tap: a second tap there is a double tap

  typing: undefined as Typing | undefined,
  newRow: undefined as Cells | undefined,
  mode: 'selects' as Mode,
  /**
   * True while the user works with a mouse or a keyboard. Then the field of a selected cell gets the focus, so that he
   * can type. After a touch it doesn't, since the focus would open the screen keyboard.
   */
  hasKeys: false,
  history: emptyHistory(),
  /** While cells are pasted, `calculateData` waits for the last one. */
  isPasting: false,
  /** The checks, pastes and calculations that still run. Saving waits until they have ended. */
  unfinished: markRaw(Promise.resolve()) as Promise<unknown>,
  /** The records that a paste would overwrite could not be loaded, so nothing was pasted. */
  hasPasteFailed: false,

  saveDate: now(),
  saving: false,
  isSaveUnanswered: false,
  errmsgTest: '', // the rows that were not saved, each with the reason
  type: 'bottom' as const, // the edge of the screen from which the list of columns opens
})

export type Sheet = ReturnType<typeof emptySheet> & {
  fa: PageData
  calculateData?: Calculate
  setDeployColumn: (x: number) => void
  $life: Life
  $page: PageHandle
}

export function delaySaving<Work>(sheet: Sheet, work: Work): Work {
  sheet.unfinished = markRaw(Promise.all([sheet.unfinished, Promise.resolve(work).catch(console.error)]))
  return work
}

export const ownerFilter = ({ fa }: Sheet): Filter => ({ [fa.mainID]: fa.optionid })

/** Why rows were not saved, and the column to blame; -1 if that is not known. */
export const refusals = new WeakMap<Cells, { reason: string; x: number }>()

export const recordOf = ({ grid }: Sheet, row: Cells): Doc =>
  Object.fromEntries(grid!.options.columns.map(({ id }, x) => [id, row[x]]))

/** Writes values without a check. One undo of `step` takes them back. */
export function writeCells({ grid }: Sheet, row: Cells, values: Doc, step?: Step) {
  grid!.options.columns.forEach(({ id }, x) => {
    if (!(id in values)) return
    step?.remember(row, x)
    row[x] = values[id] ?? ''
  })
  grid!.refresh([row])
}

/** Writes values that the server has stored already: they need no saving. */
export function writeStored(sheet: Sheet, row: Cells, values: Doc) {
  writeCells(sheet, row, values)
  const storedRow = storedRows.get(row)
  if (!storedRow) return
  sheet.grid!.options.columns.forEach(({ id }, x) => {
    if (id in values) storedRow.cells[x] = values[id] ?? ''
  })
}

const alike = (one: unknown, other: unknown) =>
  one === other ||
  (isEmpty(one) && isEmpty(other)) ||
  (typeof one === 'object' || typeof other === 'object'
    ? JSON.stringify(one) === JSON.stringify(other)
    : String(one) === String(other))

export const isCellChanged = (row: Cells, x: number) => !alike(row[x], storedRows.get(row)?.cells[x])

export const isChanged = (row: Cells) => row.some((_, x) => isCellChanged(row, x))

export function changesOf({ grid }: Sheet, row: Cells): Doc {
  const { columns } = grid!.options
  return Object.fromEntries(columns.flatMap(({ id }, x) => (isCellChanged(row, x) ? [[id, row[x]]] : [])))
}

export const blankRow = ({ grid }: Sheet): Cells => grid!.options.columns.map(() => '')

export const referenceOf = ({ id }: Column) => `${id}_fid`

/** Writes the id of the record that a cell names. The id has a column of its own, which the sheet adds if needed. */
export function writeReference(
  sheet: Sheet,
  row: Cells,
  column: Column,
  id: unknown,
  step?: Step,
  field = referenceOf(column),
) {
  const { columns } = sheet.grid!.options
  const storedId = (one: Cells) => storedRows.get(one)?.record[field] ?? ''
  if (!columns.some((one) => one.id === field)) {
    if (isEmpty(id) && isEmpty(storedId(row))) return
    const reference = { type: 'text', title: `${column.title}FID`, width: '100', id: field }
    const flags = { hidden: false, readOnly: true, isEdit: false, isPrint: false }
    sheet.grid!.addColumn({ ...reference, ...flags }, storedId)
    for (const one of sheet.grid!.options.data) storedRows.get(one)?.cells.push(storedId(one))
    sheet.fa.headArr = heads(columns)
  }
  writeCells(sheet, row, { [field]: id }, step)
}
