/*
 * Checks the wording that `gettime` gives a stored time and the keys that `dateFormat` fills. Each
 * row of the table turns the shared clock to its own present before it asks, because the wording
 * depends on both moments. The hook after each test calls `turnClock` with no moment, so that a
 * turned clock does not leak into the next test.
 */
import { afterEach, expect, test } from 'vitest'
import { chinaTime, turnClock } from '#model/clock.ts'
import { dateFormat, gettime } from './dateUtil.ts'

afterEach(() => turnClock())

const noon = chinaTime(2025, 6, 20, 12)
const newYear = chinaTime(2025, 1, 1, 8)

// The second row is in seconds, about 1.75e9. That is below 1e10, so it is multiplied by 1000
// first.
test.each([
  [noon, chinaTime(2025, 6, 20, 15, 7), '下午 3:07'],
  [noon, chinaTime(2025, 6, 20, 12, 30) / 1000, '上午 12:30'],
  [noon, String(chinaTime(2025, 6, 20, 0, 15)), '凌晨 0:15'],
  [noon, chinaTime(2025, 6, 19, 13, 40), '昨天中午 1:40'],
  [noon, chinaTime(2025, 6, 18, 23), '前天深夜 11:00'],
  [noon, chinaTime(2025, 6, 17, 6), '6月17日 早上 6:00'],
  [noon, chinaTime(2025, 6, 21, 9), '6月21日 上午 9:00'],
  [noon, chinaTime(2026, 1, 2, 9), '2026-01-02 上午 9:00'],
  [newYear, chinaTime(2024, 12, 31, 23, 30), '去年12月31日 深夜 11:30'],
  [newYear, chinaTime(2023, 3, 5, 18), '前年3月05日 晚上 6:00'],
  [newYear, chinaTime(2021, 3, 5, 15, 7), '2021-03-05 下午 3:07'],
  [noon, chinaTime(1998, 5, 1, 7), '1998-05-01 早上 7:00'],
  [chinaTime(2025, 6, 1), chinaTime(2025, 5, 31, 20), '5月31日 晚上 8:00'],
  [noon, '', ''],
])('at %d the stored time %j is shown as %s', (at, time, text) => {
  turnClock(at)
  expect(gettime(time)).toBe(text)
})

test('a pattern gets all its known keys filled, and keeps the others', () => {
  const time = new Date(chinaTime(2025, 6, 5, 14, 4, 9))
  // 14 on the clock face is 14 - 12 = 2, so {tt} gives 02.
  expect(dateFormat(time, '{Y}/{M}/{D} {hh}:{i}:{ss} {tt}|{h}:{ii}:{s} {x}')).toBe('2025/6/5 14:4:09 02|14:04:9 {x}')
})
