/*
 * Checks how `failureOf` words a failure from the status and `maybeDone`: an empty `maybeDone`
 * means that something was being loaded, so the title of the table comes first. That title is
 * looked up in the real tables, and changing it there breaks these expectations.
 */
import { expect, test } from 'vitest'
import { CloudError } from '#app/kit/cloud.ts'
import { failureOf, MAYBE_STORED } from './failure.ts'

test.each([
  ['the title of the table, and not its name T_outProduct', 500, '', '商品出库 加载失败！\n很忙'],
  ['the reason in the words of the server that refuses', 409, MAYBE_STORED, '很忙'],
  ['only the reason if the server refuses a save', 403, MAYBE_STORED, '很忙'],
  ['that his save has perhaps been stored, if the network fails', 0, MAYBE_STORED, `很忙\n${MAYBE_STORED}`],
  ['that his save has perhaps been stored, if the server is in trouble', 500, MAYBE_STORED, `很忙\n${MAYBE_STORED}`],
  ['nothing about saving if he has only opened a page', 0, '', '商品出库 加载失败！\n很忙'],
])('after a failed request the user reads %s', (_, status, maybeDone, text) =>
  expect(failureOf('T_outProduct', new CloudError('很忙', status), maybeDone)).toBe(text),
)
