/*
 * Checks when `chatRows` puts a time above a message. The clock stands still at `START` for the
 * whole file, so the text for a message without a time can be compared exactly, and is released at
 * the end.
 */
import { afterAll, expect, test } from 'vitest'
import type { LogItem } from '#model/chat.ts'
import { turnClock } from '#model/clock.ts'
import { gettime } from '#app/common/text/dateUtil.ts'
import { chatRows } from './rows.ts'

const START = Date.parse('2026-09-25T10:00:00+08:00')
turnClock(START)
afterAll(() => turnClock())

// A pause is measured from the message just before, not from the last time shown: 600,000 is only
// 300,000 after its neighbour, which is not more than the limit.
test.each([
  ['but not above a message that follows after five minutes or less', [0, 300_000, 600_000], [true, false, false]],
  ['and above a message that follows after more than five minutes', [0, 300_001, 300_002], [true, true, false]],
])('a chat shows a time above its first message, %s', (_, times, expected) => {
  const rows = chatRows(times.map((time) => ({ createTime: START + time }) as LogItem))
  expect(rows.map(({ time }) => time !== '')).toEqual(expected)
})

test('a first message that was stored without a time has the present time above it', () => {
  expect(chatRows([{} as LogItem])[0]!.time).toBe(gettime(START))
})
