/*
 * Checks how a worker's punches and shifts become his line of an attendance sheet. Small helpers
 * turn short texts into shifts and into punches in March 2026, and `lineOf` reckons the line for
 * that month. A table compares the six totals of many cases, and two more tests cover the
 * spellings of a time and a complete line with its daily entries. The tests share the shift
 * constants, so none may change them.
 */
import { expect, test } from 'vitest'
import { attendanceLine, monthOf } from './attendance.ts'
import { chinaTime } from './clock.ts'
import type { Doc } from './request.ts'

/**
 * Only minutes beyond the 10 of grace count: leaving 25 minutes early gives 15. A missing punch
 * costs 120 instead, so 240 in a row stands for two of them. Texts and numbers are mixed because
 * both must be accepted.
 */
const grace = { lateMinute: '10', earlyMinute: 10, lateMinuteNo: 120, earlyMinuteNo: '120' }
/**
 * `times` holds, in this order, the beginning and end of the shift, the window for punching in and
 * the window for punching out.
 */
const shift = (name: string, times: string): Doc => {
  const [start, end, upStart, upEnd, downStart, downEnd] = times.split(' ')
  return { name, start, end, upStart, upEnd, downStart, downEnd, ...grace }
}
const morning = shift('早班', '8:00 12:00 6:00 10:00 10:01 12:30')
const afternoon = shift('中班', '14:00 18:00 13:00 16:00 16:01 18:30')
/**
 * The window for punching out runs past midnight, so a punch at 0:20 on the 3rd still ends the
 * shift of the 2nd.
 */
const evening = shift('晚班', '19:00 22:00 18:31 21:00 21:01 5:59')
const night = shift('夜班', '22:00 6:00 21:00 23:30 5:30 9:00')
const guard = shift('保安班', '7:30 17:30 6:00 12:00 12:01 5:59')
const both = [morning, afternoon]
/** Shifts that overlap: a punch at 8:00, for example, may be the beginning of a day or the end of a night. */
const byDay = shift('白班', '8:00 17:00 6:00 10:00 16:30 20:00')
/**
 * Each shift's window for going is the other's window for coming, so a punch alone does not tell
 * which it is. Whoever works by day still seems to begin the night shift at 20:05, and lacks its
 * end: 120 minutes early on each of two days makes 240.
 */
const long = [shift('长白班', '8:00 20:00 7:00 9:00 19:00 21:00'), shift('长夜班', '20:00 8:00 19:00 21:00 7:00 9:00')]
/**
 * The window for coming opens on the evening before: a punch at 23:50 on the 1st belongs to the
 * 2nd, and one on the 31st to April.
 */
const midnight = shift('零点班', '0:00 8:00 23:00 0:30 7:30 9:00')
const plainDay = { ...grace, name: '白班', start: '8:00', end: '17:00' }
/**
 * Empty text and null must count like the windows that `plainDay` leaves out.
 */
const plainNight = { ...grace, name: '夜班', start: '22:00', end: '6:00', upStart: '', downEnd: null }
/**
 * Its window for going overlaps the window for coming of `midnight`, so a punch at 23:55 fits
 * both.
 */
const late = shift('小夜班', '16:00 24:00 15:00 17:00 23:30 0:30')

/** "2 7:55:00" is a punch on the 2nd of March. */
const punch = (text: string) => {
  // The day may be 0 or 32, for punches in the neighbouring months.
  const [day, clock] = text.split(' ')
  const [hour, minute, second] = clock!.split(':').map(Number)
  return chinaTime(2026, 3, Number(day), hour, minute, second)
}
const march = monthOf(chinaTime(2026, 3, 17, 11))
/**
 * An empty text needs its own case, since splitting it would give one empty punch instead of none.
 */
const lineOf = (shifts: Doc[], punches: string) =>
  attendanceLine({ _id: 's', name: '韩梅' }, punches ? punches.split(', ').map(punch) : [], shifts, march)

/**
 * Each row ends with six numbers: minutes late, minutes early, missed shifts, then days with a punch, days with a whole
 * shift, days with good shifts only.
 */
test.each<[string, Doc[], string, [number, number, number, number | '', number | '', number | ''] | undefined]>([
  ['both shifts in time', both, '2 7:55, 2 12:02, 2 13:58, 2 18:01', [0, 0, 0, 1, 1, 1]],
  ['punches with the latest first, as they are stored', both, '2 18:01, 2 13:58, 2 12:02, 2 7:55', [0, 0, 0, 1, 1, 1]],
  ['he has missed one of his two shifts', both, '2 7:55, 2 12:02', [120, 120, 1, 1, 1, '']],
  ['half a minute past the grace', [morning], '2 8:10:30, 2 12:00', [1, 0, 0, 1, 1, '']],
  ['a second less than half a minute past the grace', [morning], '2 8:10:29, 2 12:00', [0, 0, 0, 1, 1, 1]],
  ['gone 25 minutes before the end', [morning], '2 8:00, 2 11:35', [0, 15, 0, 1, 1, '']],
  ['gone within the grace', [morning], '2 8:00, 2 11:50', [0, 0, 0, 1, 1, 1]],
  ['he has not punched in', [morning], '2 12:00', [120, 0, 0, 1, '', '']],
  ['a punch outside every window', [morning], '2 12:30:30', [120, 120, 1, '', '', '']],
  ['the first counts as coming, the last as going', [morning], '2 7:50, 2 9:59, 2 10:01, 2 12:30', [0, 0, 0, 1, 1, 1]],
  ['no line without a punch', both, '', undefined],
  ['no shifts', [], '2 8:00, 3 8:00', [0, 0, 0, '', '', '']],
  ['a punch in the very moment in which a month begins or ends', [morning], '1 0:00, 32 0:00', undefined],
  ['going after midnight', [evening], '2 19:05, 3 0:20', [0, 0, 0, 1, 1, 1]],
  ['going in the evening, in a shift that may also end after midnight', [guard], '2 7:35, 2 17:25', [0, 0, 0, 1, 1, 1]],
  ['a night, and the next', [night], '2 21:58, 3 6:04, 3 22:01, 4 5:40', [0, 10, 0, 2, 2, 1]],
  [
    'a shift that says only when it begins and ends',
    [plainDay],
    '2 6:00, 2 16:45, 3 10:01, 3 19:00',
    [120, 5, 0, 2, 1, ''],
  ],
  [
    'hours typed with full stops',
    [{ ...plainDay, start: '8.00', end: '17。00' }],
    '2 7:55, 2 17:05',
    [0, 0, 0, 1, 1, 1],
  ],
  [
    'a night shift that says only when it begins and ends',
    [plainNight],
    '2 20:30, 3 7:59, 3 22:15, 4 3:59',
    [5, 120, 0, 2, 1, 1],
  ],
  ['the last night ends in the next month', [night], '31 21:58, 32 6:04', [0, 0, 0, 1, 1, 1]],
  ['a punch on the morning of the 1st belongs to the last night of the month before', [night], '1 6:04', undefined],
  [
    'by day, where there is a night shift, too',
    [byDay, night],
    '2 7:50, 2 17:05, 3 7:50, 3 17:05',
    [240, 240, 2, 2, 2, ''],
  ],
  [
    'by night, where there is a day shift, too',
    [byDay, night],
    '2 21:50, 3 7:50, 3 21:50, 4 7:50',
    [240, 240, 2, 2, 2, ''],
  ],
  ['a night that began in the month before', [byDay, night], '0 21:50, 1 7:50', undefined],
  [
    'by day, also on the last day of the month before',
    [byDay, night],
    '0 7:50, 0 17:05, 1 7:50, 1 17:05',
    [120, 120, 1, 1, 1, ''],
  ],
  ['by day, where long shifts follow each other', long, '2 7:55, 2 20:05, 3 7:55, 3 20:05', [0, 240, 0, 2, 2, '']],
  ['by night, where long shifts follow each other', long, '2 19:55, 3 8:05, 3 19:55, 4 8:05', [240, 0, 0, 2, 2, '']],
  ['coming before midnight', [midnight], '1 23:50, 2 8:01, 2 23:50, 3 8:01, 31 23:50', [0, 0, 0, 2, 2, 2]],
  ['coming before the midnight of the 1st', [midnight], '0 23:50, 1 8:01', [0, 0, 0, 1, 1, 1]],
  ['going at 23:55, where a shift begins at 0:00', [late, midnight], '2 15:50, 2 23:55', [120, 120, 1, 1, 1, '']],
  ['by day and in the evening', [morning, evening], '2 7:55, 2 12:01, 2 18:55, 3 1:00', [0, 0, 0, 1, 1, 1]],
])('attendance of a worker: %s', (_, shifts, punches, expected) => {
  const line = lineOf(shifts, punches)
  const { lateMinute, earlyMinute, lackDuty, bubbDays, validDays, goodDays } = line ?? {}
  // Without a line the result stays undefined, to match the rows that expect none. A count of days
  // that comes to zero is an empty text, not 0.
  expect(line && [lateMinute, earlyMinute, lackDuty, bubbDays, validDays, goodDays]).toEqual(expected)
})

test.each(['8:00', '8：00', '0800', '800', '8', 8])('a shift from %j begins at eight', (start) => {
  // 8:11 is one minute beyond the grace only if the beginning is read as exactly 8:00.
  expect(lineOf([{ ...morning, start }], '2 8:11, 2 12:00')).toMatchObject({ lateMinute: 1, validDays: 1 })
})

test('a line keeps what it was reckoned from, and leaves the shifts as they are', () => {
  // He comes 12:20 minutes late; less the grace that leaves 2:20, rounded to 2. `goodDays` is 0 in
  // the entry but empty in the line.
  expect(lineOf([evening], '2 19:12:20, 3 0:20')).toEqual({
    productId: { _id: 's', name: '韩梅' },
    name: '韩梅',
    lateMinute: 2,
    earlyMinute: 0,
    lackDuty: 0,
    vacation: 0,
    bubbDays: 1,
    validDays: 1,
    goodDays: '',
    attData: {
      d2: [
        {
          day: 2,
          start: '19:12:20',
          end: '00:20:00',
          lateMinute: 2,
          earlyMinute: 0,
          vacation: 0,
          lackDuty: 0,
          bubbDays: 1,
          validDays: 1,
          goodDays: 0,
          name: '晚班',
        },
      ],
    },
  })
  // Reckoning needs the times as numbers, but must not write them back into the shift.
  expect(evening.start).toBe('19:00')
})
