/** Undo and redo, back to the last save. */
import { markRaw } from 'vue'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import type { Sheet } from './sheet.ts'

/** One change by the user, with all that has followed from it: what each cell held before. */
export class Step {
  private readonly before = new Map<Cells, Map<number, unknown>>()

  /** To be called before a cell gets another value. */
  note(row: Cells, x: number) {
    const cells = this.before.get(row) ?? new Map<number, unknown>()
    if (!cells.has(x)) cells.set(x, row[x])
    this.before.set(row, cells)
  }

  /** Undoes the step, and the next time does it again. Returns the rows and the columns concerned. */
  cross() {
    const columns = new Set<number>()
    for (const [row, cells] of this.before) {
      for (const [x, value] of cells) {
        cells.set(x, row[x] ?? '')
        row[x] = value ?? ''
        columns.add(x)
      }
    }
    return { rows: [...this.before.keys()], columns: [...columns].sort((a, b) => a - b) }
  }
}

export const start = () => ({ done: markRaw([]) as Step[], undone: markRaw([]) as Step[] })

export function keep({ history }: Sheet, step: Step) {
  history.done.push(step)
  history.undone.length = 0
}

/** After a save: undo doesn't reach what is stored. */
export function forget({ history }: Sheet) {
  history.done.length = history.undone.length = 0
}
