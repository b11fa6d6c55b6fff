/*
 * Tests the pay periods against a clock that `at` sets by hand: stepping between months, and
 * moving the end of a period that stays open.
 */
import { afterEach, expect, test } from 'vitest'
import { chinaTime, turnClock } from '#model/clock.ts'
import { currentMonth, stepped, upToDate } from './own-pay-month.calc.ts'

afterEach(() => turnClock())

const at = (...parts: Parameters<typeof chinaTime>) => turnClock(chinaTime(...parts))
const endOf = (year: number, month: number, day: number) => chinaTime(year, month, day, 23, 59, 59)

test('the user sees his pay of the month before and of this month, but of no future one', () => {
  // Half past midnight in China is still the 19th in UTC, so days counted in UTC would fail here.
  at(2026, 1, 20, 0, 30)
  const now = currentMonth()
  expect(now).toEqual({
    salaryDate: '2026-01',
    startDate: chinaTime(2026, 1, 1, 0, 0, 1),
    endDate: endOf(2026, 1, 20),
  })
  // 1 February is still to come, so the same period returns.
  expect(stepped(now, 1)).toEqual(now)
  const december = stepped(now, -1)
  expect(december).toEqual({
    salaryDate: '2025-12',
    startDate: chinaTime(2025, 12),
    endDate: endOf(2025, 12, 31),
  })
  // Stepping gives the whole month, even the running one, where `currentMonth` stops at the 20th.
  expect(stepped(december, 1)).toMatchObject({ salaryDate: '2026-01', endDate: endOf(2026, 1, 31) })
})

test('an app that stays open shows the pay of the month up to today, and of the whole month when the month is over', () => {
  at(2026, 1, 20)
  const opened = currentMonth()
  at(2026, 1, 22)
  expect(upToDate(opened).endDate).toBe(endOf(2026, 1, 22))
  at(2026, 3, 5)
  // The end of January comes before 5 March, so the smaller of the two wins.
  expect(upToDate(opened)).toEqual({ ...opened, endDate: endOf(2026, 1, 31) })
})
