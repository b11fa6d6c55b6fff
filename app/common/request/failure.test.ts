import { expect, test } from 'vitest'
import { CloudError } from '#app/kit/cloud.ts'
import { failureOf, MAYBE_STORED } from './failure.ts'

test.each([
  ['a table by the name that people know', 500, '', '商品出库 加载失败！\n很忙'],
  ['why the back end refuses, in its own words', 409, MAYBE_STORED, '很忙'],
  ['no more of a save that it refuses', 403, MAYBE_STORED, '很忙'],
  ['that a save may have arrived, without a network', 0, MAYBE_STORED, `很忙\n${MAYBE_STORED}`],
  ['the same when the back end is in trouble', 500, MAYBE_STORED, `很忙\n${MAYBE_STORED}`],
  ['nothing of saving where nothing was saved', 0, '', '商品出库 加载失败！\n很忙'],
])('after a failed request the user reads %s', (_, status, maybeDone, text) =>
  expect(failureOf('T_outProduct', new CloudError('很忙', status), maybeDone)).toBe(text),
)
