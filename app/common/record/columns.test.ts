/*
 * Checks that only the name and columns without repeats lose a final stop or space, while a remark
 * keeps its punctuation and a number, not being text, passes through unchanged.
 */
import { expect, test } from 'vitest'
import { pageData } from '#app/common/page/page.ts'
import staff from '#app/pages/tabbar/tabbar-5/group/personnel/staff/data.ts'
import { heads } from '#app/words/heads.ts'
import { columnsOf, tidied } from './columns.ts'

test.each([
  ['name', '韩梅。', '韩梅'],
  ['name', '韩梅 ', '韩梅'],
  ['jobNum', '1002。', '1002'],
  ['jobNum', 1002, 1002],
  ['remark', '下周来。', '下周来。'],
])('a worker’s %s that a user dictates or pastes as %j becomes %j', (id, typed, expected) => {
  const fa = { ...pageData(staff), headArr: heads(staff.tb_options.columns) }
  expect(
    tidied(
      fa,
      columnsOf(fa).find((column) => column.id === id)!,
      typed,
    ),
  ).toBe(expected)
})
