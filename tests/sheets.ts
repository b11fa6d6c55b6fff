import { expect } from 'vitest'
import type { Office } from './office.ts'

export function useSheet(office: Office) {
  const cell = (row: number, field: number) => office.mine.shown().locator(`[data-y="${row}"] [data-x="${field}"]`)
  return {
    cell,
    expectCell: (row: number, field: number) => expect.poll(() => cell(row, field).textContent()),
  }
}

export const useKeys = (office: Office) => ({
  async press(...keys: string[]) {
    for (const key of keys) await office.mine.page.keyboard.press(key)
  },
  type: (text: string) => office.mine.page.keyboard.type(text),
})
