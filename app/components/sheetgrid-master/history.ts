/** What the user has done since the last save, to take back and to do again. */
import { markRaw } from 'vue'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import type { Sheet } from './sheet.ts'

/** One act of the user's, with all that has followed from it: what each cell held before. */
export class Step {
  private readonly before = new Map<Cells, Map<number, unknown>>()

  /** Is told before a cell gets another value. */
  note(row: Cells, x: number) {
    const cells = this.before.get(row) ?? new Map<number, unknown>()
    if (!cells.has(x)) cells.set(x, row[x])
    this.before.set(row, cells)
  }

  /** Gives the cells what they held on the other side of this step. Answers the rows and the columns concerned. */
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

/** What is stored is not taken back here. */
export function forget({ history }: Sheet) {
  history.done.length = history.undone.length = 0
}
