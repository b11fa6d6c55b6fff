import { expect, test } from 'vitest'
import { monthOf } from './attendance.ts'
import { chinaTime, DAY } from './clock.ts'
import { closedDays } from './pay-days.ts'
import { payable, payLine, payRun, prediction, proRata } from './pay.ts'
import type { Doc } from './request.ts'

const may = monthOf(chinaTime(2026, 5, 2))
const february = monthOf(chinaTime(2026, 2))
const tenDays = { start: chinaTime(2026, 5, 1, 0, 0, 1), end: chinaTime(2026, 5, 10, 23, 59, 59) }
const scheme = { salary: 3000, minSalary: '2800' }
const seller = {
  otherWage: [
    { name: '满勤额', unitPrice: 200 },
    { name: '业务抽成', unitPrice: 0.026 },
  ],
}
const hired = (...date: [number, number, number, number?]) => ({ up_time: chinaTime(...date) })
const days = (bubbDays: number, goodDays: number | '' = '') => ({ attendance: { bubbDays, goodDays } })
const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, at) => from + at)
/** The worker's line of the attendance sheet, with punches on these days of the month. */
const seenOn = (...days: number[]) => ({
  attendance: { bubbDays: days.length, attData: Object.fromEntries(days.map((day) => [`d${day}`, []])) },
})

const left = { state: '3' }
const april = (day: number) => chinaTime(2026, 4, day, 17)
const june = (day: number) => chinaTime(2026, 6, day, 17)
const off = (from: number, to: number) => ({ off: range(from, to).map((day) => chinaTime(2026, 5, day)) })

/**
 * Each row: on which days a worker was seen, and for how many days he is paid, at 100 yuan a day. If the row does not
 * say when he was hired, it was long ago.
 */
test.each<[string, Doc, Doc, number]>([
  ['stays', {}, { ...seenOn(...range(1, 31)), seenBefore: april(30) }, 30],
  ['stays, and is away for weeks', {}, seenOn(...range(1, 5), ...range(21, 31)), 30],
  ['stays, and was on leave all month', {}, { seenBefore: april(30) }, 30],
  ['leaves', left, { ...seenOn(...range(1, 18)), seenBefore: april(30) }, 18],
  ['left last month, and helps out for two days', left, { ...seenOn(29, 30), seenBefore: april(18) }, 2],
  ['left last month, and fetches his papers', left, { ...seenOn(28), seenBefore: april(18) }, 1],
  ['leaves, and helps out at the end', left, { ...seenOn(...range(1, 8), 29, 30), seenBefore: april(30) }, 10],
  ['comes back and is hired anew', hired(2026, 5, 21), seenOn(...range(1, 5), ...range(21, 31)), 16],
  ['comes back, and keeps his old day of hiring', hired(2025, 1, 1), seenOn(...range(1, 5), ...range(21, 31)), 30],
  ['comes back, and leaves again', left, seenOn(...range(1, 5), ...range(21, 25)), 10],
  ['leaves, and is hired anew next month', hired(2026, 6, 4), { ...seenOn(...range(1, 10)), seenAfter: june(4) }, 10],
  ['left last month, and is hired anew', hired(2026, 5, 15), { ...seenOn(15, 30), seenBefore: april(25) }, 17],
  ['left, and was seen on the 1st and the 11th', left, { ...seenOn(1, 11), seenBefore: april(30) }, 11],
  ['left, and was seen on the 1st and the 12th', left, { ...seenOn(1, 12), seenBefore: april(30) }, 2],
  ['leaves after weeks on leave', left, { ...seenOn(1, 2, 24, 25), seenBefore: april(30), ...off(3, 22) }, 25],
  ['leaves after a long holiday of the firm', left, { ...seenOn(20, 22), seenBefore: april(27), ...off(1, 19) }, 22],
  ['left before a long holiday of the firm', left, { ...seenOn(20), seenBefore: april(2), ...off(1, 19) }, 1],
  ['leaves a firm that records punches only since this month', left, seenOn(...range(20, 25)), 25],
])('days paid to a worker: he %s', (_, staff, earned, expected) => {
  const member = { state: '1', wage_fid: { salary: 3000 }, ...hired(2025, 1, 1), ...staff }
  expect(payLine(member, { period: may, work: 0, allWork: 0, ...earned }, payRun)!.amount).toBe(expected * 100)
})

test('a firm counts as closed if for more than three days only a guard comes to work, and then the others return', () => {
  const day = (number: number) => chinaTime(2026, 5, number)
  const times = (...numbers: number[]) => numbers.map(day)
  const worker = times(...range(1, 8), ...range(12, 14), ...range(24, 31))
  const closed = (...people: number[][]) => closedDays(people).map((time) => (time - day(0)) / DAY)
  const workers = Array<number[]>(11).fill(worker)
  expect(closed(...workers, times(...range(1, 31)))).toEqual(range(15, 23))
  expect(closed(worker, worker)).toEqual(range(15, 23))
  // too many people were at work on these days, or there are too few to tell
  expect(closed(worker, worker, worker, times(...range(1, 31)))).toEqual([])
  expect(closed(worker)).toEqual([])
  expect(closed()).toEqual([])
})

/**
 * Each row ends with days, fixed pay, guaranteed pay, commission and payout. If it does not say when the worker was
 * hired, it was long ago.
 */
test.each<[string, typeof payRun, Doc, Doc, (number | string)[] | undefined]>([
  ['a month', payRun, {}, days(22), [22, 3000, 2800, '', 3000]],
  ['a short month', payRun, {}, { period: february }, [30, 3000, 2800, '', 3000]],
  ['hired in mid-month', payRun, hired(2026, 5, 12), {}, [20, 2000, 1866.6667, '', 2000]],
  ['hired on the 1st of 31 days', payRun, hired(2026, 5, 1, 9), {}, [30, 3000, 2800, '', 3000]],
  ['hired on the 1st of 28 days', payRun, hired(2026, 2, 1, 9), { period: february }, [30, 3000, 2800, '', 3000]],
  ['hired next month', payRun, hired(2026, 6, 1), { work: 5 }, [0, 0, 0, '', 5]],
  [
    'hired long before his record was made',
    payRun,
    { ...hired(2025, 1, 1), register_date: may.end },
    {},
    [30, 3000, 2800, '', 3000],
  ],
  [
    'no day of hiring in his record',
    payRun,
    { up_time: '', register_date: chinaTime(2026, 5, 12) },
    {},
    [20, 2000, 1866.6667, '', 2000],
  ],
  [
    'below the minimum',
    payRun,
    { wage_fid: { salary: 800, minSalary: 2800 } },
    { work: 1000 },
    [30, 800, 2800, '', 2800],
  ],
  ['no scheme', payRun, { wage_fid: undefined }, { work: 120.5 }, [30, 0, 0, '', 120.5]],
  ['commission on four times the piece work', payRun, seller, { allWork: 10000 }, [30, 3000, 2800, 1040, 4040]],
  ['commission with its cents', payRun, seller, { allWork: 12345.67 }, [30, 3000, 2800, 1283.9497, 4283.9497]],
  ['left, and nine days are typed', payRun, { state: '3' }, days(9), [9, 900, 840, '', 900]],
  ['left, and more days are typed than a month has', payRun, { state: '3' }, days(31), [31, 3000, 2800, '', 3000]],
  ['left on the 31st', payRun, { state: '3' }, seenOn(1, 2, 11, 21, 31), [5, 3000, 2800, '', 3000]],
  ['left on the 10th', payRun, { state: '3' }, seenOn(2, 3, 10), [3, 1000, 933.3333, '', 1000]],
  [
    'left after a short month',
    payRun,
    { state: '3' },
    { period: february, ...seenOn(3, 12, 20, 28) },
    [4, 3000, 2800, '', 3000],
  ],
  [
    'left, and more days are typed than he was seen on',
    payRun,
    { state: '3' },
    { attendance: { ...seenOn(1, 9).attendance, bubbDays: 12 } },
    [12, 1200, 1120, '', 1200],
  ],
  [
    'left in June, and May ended with a holiday',
    payRun,
    { state: '3' },
    { ...seenOn(2, 10, 19, 27), seenAfter: june(6) },
    [4, 3000, 2800, '', 3000],
  ],
  [
    'left on the 10th, and came back in June',
    payRun,
    { state: '3' },
    { ...seenOn(2, 10), seenAfter: may.end },
    [2, 1000, 933.3333, '', 1000],
  ],
  ['came and left', payRun, { state: '3', ...hired(2026, 5, 8) }, seenOn(8, 12), [2, 500, 466.6667, '', 500]],
  ['hired in June, but seen in May', payRun, hired(2026, 6, 1), seenOn(...range(1, 29)), [29, 3000, 2800, '', 3000]],
  [
    'hired after a holiday, but seen before it',
    payRun,
    hired(2026, 5, 8),
    { ...seenOn(6, 30), seenBefore: april(30) },
    [2, 3000, 2800, '', 3000],
  ],
  [
    'comes back after weeks',
    payRun,
    hired(2026, 5, 12),
    { ...seenOn(12, 30), seenBefore: april(30) },
    [2, 2000, 1866.6667, '', 2000],
  ],
  ['seen before his day of hiring', payRun, hired(2026, 5, 20), seenOn(12, 13, 20), [3, 2000, 1866.6667, '', 2000]],
  ['hired in June, but days are typed for May', payRun, hired(2026, 6, 1), days(27), [27, 2700, 2520, '', 2700]],
  ['left, with piece work to be paid', payRun, { state: '3' }, { work: 75 }, [0, 0, 0, '', 75]],
  [
    'left, with piece work to be paid, but no commission on later sales',
    payRun,
    { ...seller, state: '3' },
    { work: 75, allWork: 10000 },
    [0, 0, 0, '', 75],
  ],
  ['left long ago', payRun, { state: '3' }, {}, undefined],
  ['does not use the app', payRun, { state: '0' }, {}, [30, 3000, 2800, '', 3000]],
  [
    'predicted after ten days',
    prediction,
    { wage_fid: { salary: 2000, minSalary: 0 } },
    { period: tenDays },
    [10, 667, 0, '', 667],
  ],
  ['predicted for 31 days', prediction, {}, {}, [31, 3100, 2894, '', 3100]],
  ['predicted commission', prediction, seller, { allWork: 10001 }, [31, 3100, 2894, 1041, 4141]],
])('pay of a worker: %s', (_, policy, staff, earned, expected) => {
  const member = { _id: 's', state: '1', wage_fid: scheme, ...hired(2025, 1, 1), ...staff }
  const line = payLine(member, { period: may, work: 0, allWork: 0, ...earned }, policy)
  const { bubbDays, lead, minimum, sales, amount } = line ?? {}
  expect(line && [bubbDays, lead, minimum, sales, amount]).toEqual(expected)
})

test.each([
  ['those on his line of the attendance sheet', days(20, 18).attendance, { bubbDays: 20, goodDays: 18 }],
  ['at least one good day', days(20, 0 as any).attendance, { bubbDays: 20, goodDays: 1 }],
  ['all days, if the sheet has no line for him', undefined, { bubbDays: 30, goodDays: 1 }],
])('days on a line of pay: %s', (_, attendance, expected) => {
  expect(payLine({}, { period: may, work: 0, allWork: 0, attendance }, payRun)).toMatchObject(expected)
})

test('the pay forecast for a worker who has not punched this month shows 0 days', () => {
  const line = payLine({}, { period: may, work: 0, allWork: 0, attendance: false }, prediction)
  expect(line).toMatchObject({ bubbDays: '0', goodDays: '' })
})

test.each([
  ['half a month', 15, { minimum: 1000, lead: 1500 }],
  ['no more than a month', 31, { minimum: 2000, lead: 3000 }],
  ['nothing entered yet', '', { minimum: 0, lead: 0 }],
])('the fixed pay on a line follows the days that a clerk types: %s', (_, bubbDays, expected) => {
  expect(proRata({ bubbDays }, { salary: 3000, minSalary: '2000' })).toEqual(expected)
})

const line = { minimum: 1000, lead: 1500, count: '800' }

test.each([
  ['earned above the minimum', line, 2300],
  ['a benefit and an advance', { ...line, boon: 100, lend: -500 }, 1900],
  ['the minimum, and no allowance on top of it', { ...line, minimum: 3000, subsidy: 200 }, 3000],
  ['a benefit on top of the minimum', { ...line, minimum: 3000, boon: 50.1, lastSurplus: 0.2 }, 3050.3],
  [
    'the sum of all amounts on the line',
    {
      lead: 1,
      count: 2,
      times: 4,
      sales: 8,
      after: 16,
      subsidy: 32,
      boon: 64,
      lend: 128,
      attendance: 256,
      lastSurplus: 512,
    },
    1023,
  ],
  ['more taken in advance than earned', { lend: -300 }, -300],
])('payable: %s', (_, values, expected) => {
  expect(payable(values)).toBe(expected)
})
