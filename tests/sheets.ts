/** How tests work in a sheet: on the phone in hand, or on the desk that has taken its place. */
import { expect } from 'vitest'
import type { Office } from './office.ts'

export function useSheet(office: Office) {
  const cell = (row: number, field: number) => office.mine.shown().locator(`[data-y="${row}"] [data-x="${field}"]`)
  return {
    cell,
    /** Expects of its text, by which time the sheet may take. */
    read: (row: number, field: number) => expect.poll(() => cell(row, field).textContent()),
  }
}

/** The keys of a PC's keyboard, one after the other. */
export const useKeys = (office: Office) => ({
  async press(...keys: string[]) {
    for (const key of keys) await office.mine.page.keyboard.press(key)
  },
  type: (text: string) => office.mine.page.keyboard.type(text),
})
