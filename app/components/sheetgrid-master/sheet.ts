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

/** The page's own arithmetic, after each check of a block. What it is still computing is waited for before saving. */
export type Calculate = (x1: number, y1: number, x2: number, y2: number, grid: Grid) => unknown

/** A cell, wherever its row stands by now. */
export interface Place {
  row: Cells
  x: number
}

/** A change that the user is still making. */
export interface Typing extends Place {
  old: unknown
  step: Step
  /** Of a date or a choice: what they mean is only clear when they are complete. */
  words?: string
}

/** What keys do: choose among the cells, write over the selected one, or work on what stands in it. */
export type Mode = 'selects' | 'replaces' | 'edits'

/** Records by their ids, of which some are in the sheet already. */
export interface Listed {
  ids: string[]
  isLoad: 'loading' | 'more' | 'noMore'
  /** What the back end was asked for, and has not answered yet. */
  asked?: string
}

export const start = () => ({
  show: false,
  grid: null as Grid | null,

  matchObj: '' as Filter | '',
  isLoad: 'loading' as 'loading' | 'more' | 'noMore',
  loadMore: true,
  failed: false,
  /** The page that is on its way. */
  arriving: markRaw(Promise.resolve()) as Promise<unknown>,
  /** The table in the order that the user has chosen, and what his search has found. */
  order: undefined as Listed | undefined,
  found: undefined as Listed | undefined,
  /** Everything is being fetched, for a file or a printer. */
  fetching: undefined as { done: number; all: number; isStopped: boolean } | undefined,
  excelin: false,
  storage: false,
  StoCount: 0,
  tbData: [] as Doc[],

  block: undefined as Block | undefined,
  /** Where the selection begins, and where it has been drawn to. */
  ends: undefined as { from: Spot; to: Spot } | undefined,
  /** The cell that the bar shows, counted: each has a field of its own there. */
  shown: undefined as Place | undefined,
  turn: 0,
  /** What is selected, as an address; column and row only of a single cell. */
  cellXY: '',
  cellValue: '',
  ex: '' as number | '',
  ey: '' as number | '',
  /** The record of the selected row, and why it was not saved. */
  record: {} as Doc,
  reason: '',
  /** The address that was selected a moment ago. */
  justSelected: '',

  typing: undefined as Typing | undefined,
  /** The new row that the user has begun last. */
  begun: undefined as Cells | undefined,
  mode: 'selects' as Mode,
  /** The user has a mouse or a keyboard, and no screen keyboard that would open with each cell. */
  hasKeys: false,
  history: history(),
  /** Many cells are being filled: what is reckoned from all of them waits for the last one. */
  isPasting: false,
  /** Checks, links and pasted cells that are still on their way. */
  unfinished: markRaw(Promise.resolve()) as Promise<unknown>,
  /** Something was pasted and is not there: the rows that it was for did not come. */
  isPasteLost: false,

  saveDate: now(),
  /** The last save has got no answer. */
  isUnanswered: false,
  errmsgTest: '',
  type: 'bottom' as const,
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

/** Why rows were not saved, and because of which cell, if that is known; they keep what was typed. */
export const refusals = new WeakMap<Cells, { reason: string; x: number }>()

export const recordOf = ({ grid }: Sheet, row: Cells): Doc =>
  Object.fromEntries(grid!.options.columns.map(({ id }, x) => [id, row[x]]))

/** Writes values by their column ids. Nothing is checked and nothing follows from it. A step can take it back. */
export function put({ grid }: Sheet, row: Cells, values: Doc, step?: Step) {
  grid!.options.columns.forEach(({ id }, x) => {
    if (!(id in values)) return
    step?.note(row, x)
    row[x] = values[id] ?? ''
  })
  grid!.refresh([row])
}

/** Writes what the back end holds: that is no change of the user's. */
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

/** Whether a cell holds something else than the back end does. */
export const differs = (row: Cells, x: number) => !alike(row[x], stored.get(row)?.cells[x])

export const isChanged = (row: Cells) => row.some((_, x) => differs(row, x))

/** What a row holds otherwise than the back end does. */
export function changesOf({ grid }: Sheet, row: Cells): Doc {
  const { columns } = grid!.options
  return Object.fromEntries(columns.flatMap(({ id }, x) => (differs(row, x) ? [[id, row[x]]] : [])))
}

export const blankRow = ({ grid }: Sheet): Cells => grid!.options.columns.map(() => '')

/** The field beside a looked-up text that names its record, or several. */
export const referenceOf = ({ id }: Column) => `${id}_fid`

/** Writes the reference of a looked-up text; its column comes into being with the first one. */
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
    // what the records had already is no change
    for (const one of sheet.grid!.options.data) stored.get(one)?.cells.push(before(one))
    sheet.fa.headArr = heads(columns)
  }
  put(sheet, row, { [field]: id }, step)
}
