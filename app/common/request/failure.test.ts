import { expect, test } from 'vitest'
import { CloudError } from '#app/kit/cloud.ts'
import { failureOf, NOT_STORED } from './failure.ts'

test.each([
  ['a table by the name that people know', 500, false, '商品出库 加载失败！\n很忙'],
  ['why the back end refuses, in its own words', 409, true, '很忙'],
  ['that nothing typed is lost without a network', 0, true, `很忙\n${NOT_STORED}`],
  ['that nothing typed is lost when the back end is in trouble', 500, true, `很忙\n${NOT_STORED}`],
  ['nothing of saving where nothing was saved', 0, false, '商品出库 加载失败！\n很忙'],
])('a failure tells %s', (_, status, isSave, text) =>
  expect(failureOf('T_outProduct', new CloudError('很忙', status), isSave)).toBe(text),
)
