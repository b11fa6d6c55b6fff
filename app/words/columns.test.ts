import { expect, test } from 'vitest'
import type { TableData } from '#model/table.ts'
import { col } from './columns.ts'

const spread = { hiden: true }

/** `npm run types` fails if the compiler accepts one of these misspelt settings, which would have no effect. */
const _misspelt = () => [
  // @ts-expect-error: rights
  { tbname: '', rigths: 'members' } satisfies TableData,
  // @ts-expect-error: readOnly
  col('price', '单价', 'number', { readonly: true }),
  // @ts-expect-error: hidden
  col('price', '单价', 'number', { hiden: true }),
  // @ts-expect-error: hidden, from a spread
  col('price', '单价', 'number', { ...spread, isPrint: false }),
]

test('a column has the usual settings, unless its table names others', () => {
  const usual = { hidden: false, readOnly: false, isEdit: true, isPrint: true, defaultVal: '' }
  expect(col('price', '单价', 'number')).toMatchObject(usual)
  const column = col('price', '单价', 'number', { readOnly: true, defaultVal: undefined })
  expect(column).toMatchObject({ hidden: false, readOnly: true })
  expect(column).not.toHaveProperty('defaultVal')
})
