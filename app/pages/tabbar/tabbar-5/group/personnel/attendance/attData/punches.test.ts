/*
 * Runs small spreadsheets through the same two steps as an import: `rowsBelow` finds the headings
 * by `titles`, then `punchesIn` matches the rows to a fixed staff list. The table of cases covers
 * how times are written; the tests after it cover whose punch it is and which rows are reported as
 * incomplete.
 */
import { expect, test } from 'vitest'
import { formatDate } from '#model/dates.ts'
import { rowsBelow } from '#app/common/sheet/readSheet.ts'
import { punchesIn, titles } from './punches.calc.ts'

/**
 * The numbers have leading zeros because a sheet often drops them: 21 must find 0021. 新 has no job
 * number and two workers are called 周, so neither name may lead to a worker.
 */
const staff = [
  { _id: 's', name: '沈', jobNum: '0021' },
  { _id: 'l', name: '罗', jobNum: '022' },
  { _id: 'n', name: '新', jobNum: '' },
  ...['a', 'b'].map((_id, at) => ({ _id, name: '周', jobNum: `03${at}` })),
]
/**
 * Months count from 0 here, so this is 3 December.
 */
const DAY = new Date(Date.UTC(2026, 11, 3))
const read = (...sheet: unknown[][]) => punchesIn(rowsBelow(sheet, titles), staff)
/**
 * Prints the job number of the staff record, not the one in the sheet, and the day of the month,
 * so that a punch moved to the next day shows.
 */
const shown = (sheet: unknown[][]) =>
  read(...sheet).punches.map(({ jobNum, attTime }) => `${jobNum} ${formatDate(attTime, 'D hh:mm:ss').data}`)

// In the night shift, 06:03 is earlier than 21:58 on the same day, so it moves to the 4th; 上班时间
// and 下班时间 are no known titles, so 22:00 and 06:00 are ignored. A number below 1 is a part of a
// day: 0.75 is 18:00. With AM or 上午, 12:01 becomes 00:01, because the hour is taken modulo 12.
test.each<[string, unknown[][], string[]]>([
  [
    'below the title of the sheet, and a repeated punch only once',
    [
      ['考勤记录表'],
      ['部门', '姓名', '考勤号码', '日期时间', '机器号'],
      ['', '沈', 21, '2026-12-03 07:58:12', 1],
      ['', '沈', 21, '2026/12/3 7:58:12', 1],
    ],
    ['0021 3 07:58:12'],
  ],
  [
    'from cells that hold a date with its time',
    [
      ['工号', '日期时间'],
      ['21', new Date(Date.UTC(2026, 11, 3, 7, 58))],
    ],
    ['0021 3 07:58:00'],
  ],
  [
    'below headings that are spaced out or broken into two lines',
    [
      ['工 号', '打卡\n时间'],
      ['21', '2026-12-03 7:58'],
    ],
    ['0021 3 07:58:00'],
  ],
  [
    'from the column with the real times, if another one says when work begins',
    [
      ['工号', '考勤时间', '打卡时间'],
      ['21', '2026-12-03 8:00', '2026-12-03 8:07'],
    ],
    ['0021 3 08:07:00'],
  ],
  [
    'with 上午 and 下午',
    [
      ['工号', '打卡时间'],
      ['021', '2026年12月3日 下午 5:05'],
      ['21', '2026.12.3 上午12:01'],
    ],
    ['0021 3 17:05:00', '0021 3 00:01:00'],
  ],
  [
    'with the day in its own column, and several times of day in one cell',
    [
      ['工号', '日期', '时间'],
      ['22', DAY, '07:58 12:01\n13:30'],
      ['22', '2026-12-04', 0.75],
      ['22', '2026-12-05', null],
    ],
    ['022 3 07:58:00', '022 3 12:01:00', '022 3 13:30:00', '022 4 18:00:00'],
  ],
  [
    'with dates that are written without hyphens, but not with times that are written without a colon',
    [
      ['工号', '日期', '时间'],
      ['21', 20261203, 0.75],
      ['21', '20261204', '07:58'],
      ['21', '20261205', 758],
    ],
    ['0021 3 18:00:00', '0021 4 07:58:00'],
  ],
  [
    'with AM and PM',
    [
      ['工号', '打卡时间'],
      ['21', '2026-12-03 12:01 AM'],
      ['21', '2026-12-03 5:05:10 pm'],
    ],
    ['0021 3 00:01:00', '0021 3 17:05:10'],
  ],
  [
    'of night shifts, with the end on the next day',
    [
      ['考勤号码', '日期', '上班时间', '下班时间', '签到时间', '签退时间'],
      ['21', '2026-12-03', '22:00', '06:00', '21:58', '06:03'],
    ],
    ['0021 3 21:58:00', '0021 4 06:03:00'],
  ],
  [
    'not from a list of goods',
    [
      ['名称', '尺寸'],
      ['白卡', '787*1092'],
    ],
    [],
  ],
])('punches are read %s', (_, sheet, expected) => expect(shown(sheet)).toEqual(expected))

test('punches without a job number are matched to workers by name; `notOnStaff` lists the people whose punches are left out', () => {
  const at = '2026-12-03 8:00'
  // Number 21 belongs to 沈. The row with 罗 is refused, since that is a colleague's name, but
  // "shen" is nobody else's name, so the number decides.
  const { punches, notOnStaff } = read(
    ['工号', '姓名', '时间'],
    [77, '王', at],
    [21, '罗', at],
    [21, 'shen', at],
    [22, null, at],
    ...['沈', '周', '王', '新'].map((name) => [null, name, '2026-12-03 18:00']),
  )
  // The names come from the staff records: 沈 for "shen", 罗 for the row with only number 22, and 沈
  // again, found by name at 18:00.
  expect(punches.map(({ name }) => name)).toEqual(['沈', '罗', '沈'])
  expect(notOnStaff).toEqual(['77王', '21罗', '周', '王', '新'])
})

test('a worker is also found if his name is spaced out in the file, as short names often are', () => {
  // The second row has a full-width space, which `\s` matches as well. The first is still refused,
  // because 21 is the number of 沈 and 罗军 is someone else.
  const { punches, notOnStaff } = punchesIn(
    rowsBelow(
      [
        ['工号', '姓名', '时间'],
        [21, '罗 军', '2026-12-03 8:00'],
        [null, '罗　军', '2026-12-03 18:00'],
      ],
      titles,
    ),
    [...staff, { _id: 'j', name: '罗军', jobNum: '040' }],
  )
  expect([punches.map(({ name }) => name), notOnStaff]).toEqual([['罗军'], ['21罗 军']])
})

test('`incompleteRows` lists rows whose time can’t be read, and rows with a time but without a worker or a day', () => {
  // The headings are row 1, so the first punch is in row 2. Row 3 lacks a worker, row 4 a day, and
  // 758 in row 5 is no readable time. 缺卡 in row 6 contains no time at all, so that row is passed
  // over without a report.
  const { punches, incompleteRows } = read(
    ['工号', '日期', '时间'],
    [21, '2026-12-03', '8:00'],
    [null, '2026-12-03', '18:00'],
    [22, null, '8:00'],
    [22, '2026-12-04', 758],
    [22, '2026-12-05', '缺卡'],
  )
  expect([punches.length, incompleteRows]).toEqual([1, [3, 4, 5]])
})
