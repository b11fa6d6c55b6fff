/*
 * Finds a cell of the shown page by `data-y` for its row and `data-x` for its column, polls its
 * text, and sends keys one after another.
 */
import { expect } from 'vitest'
import type { Office } from './office.ts'

export function useSheet(office: Office) {
  const cell = (row: number, column: number) => office.mine.shown().locator(`[data-y="${row}"] [data-x="${column}"]`)
  return {
    cell,
    expectCell: (row: number, column: number) => expect.poll(() => cell(row, column).textContent()),
  }
}

export const useKeys = (office: Office) => ({
  async press(...keys: string[]) {
    for (const key of keys) await office.mine.page.keyboard.press(key)
  },
  type: (text: string) => office.mine.page.keyboard.type(text),
})
