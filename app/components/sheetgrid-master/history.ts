/** Undo and redo on a spreadsheet page, for the changes since the last save. */
import { markRaw } from 'vue'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import type { Sheet } from './sheet.ts'

/** One change by the user and all that follows from it, with the old value of each cell. */
export class Step {
  private readonly oldValues = new Map<Cells, Map<number, unknown>>()

  /** Call it before a cell gets another value. */
  remember(row: Cells, x: number) {
    const cells = this.oldValues.get(row) ?? new Map<number, unknown>()
    if (!cells.has(x)) cells.set(x, row[x])
    this.oldValues.set(row, cells)
  }

  /** Undoes the step, or does it again. Returns the rows and columns that it has changed. */
  swap() {
    const columns = new Set<number>()
    for (const [row, cells] of this.oldValues) {
      for (const [x, value] of cells) {
        cells.set(x, row[x] ?? '')
        row[x] = value ?? ''
        columns.add(x)
      }
    }
    return { rows: [...this.oldValues.keys()], columns: [...columns].sort((a, b) => a - b) }
  }
}

export const emptyHistory = () => ({ done: markRaw([]) as Step[], undone: markRaw([]) as Step[] })

export function addToHistory({ history }: Sheet, step: Step) {
  history.done.push(step)
  history.undone.length = 0
}

export function clearHistory({ history }: Sheet) {
  history.done.length = history.undone.length = 0
}
