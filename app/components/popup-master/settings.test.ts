/*
 * Checks how a column's settings are filled in and how its value type and rules change.
 * `addMissingSettings` and `chooseType` alter the column itself, while `tick` returns a new list
 * that the caller must store.
 */
import { expect, test } from 'vitest'
import { col } from '#app/words/columns.ts'
import { valueTypes } from '#app/words/value-types.ts'
import { chooseType, addMissingSettings, tick, chosenType } from './settings.ts'

const [free, numbers] = valueTypes()

test('a column gets the settings that it lacks, but a column of the type `array` gets no `items`', () => {
  const column = col('name', '名称', 'text', { isPrint: false })
  // A copy, because the column is changed in place; the comparison shows that even `isPrint:
  // false` survives the defaults.
  const before = { ...column }
  addMissingSettings(column)
  expect(column).toMatchObject(before)
  expect(column.valueType).toEqual([{ name: '不限', value: 'text', funs: [] }])
  const notes = col('repairBugs', '优化', 'array')
  addMissingSettings(notes)
  expect(notes.items).toBeUndefined()
})

test('a ticked rule begins with empty parameters; unticking it or changing the value type removes it', () => {
  const column = col('price', '单价', 'number')
  addMissingSettings(column)
  chooseType(column, numbers!)
  chosenType(column).funs = tick([], numbers!.funs, 0)
  // Rules without a tick stay as empty objects, so each place matches the offered rule at the same
  // place.
  expect(chosenType(column).funs).toEqual([
    { CnName: '数字区间', fun: 'isNumRange(str, minNum, maxNum)', parameter: ['', ''] },
    ...numbers!.funs.slice(1).map(() => ({})),
  ])
  chosenType(column).funs[0]!.parameter = ['1', '9']
  // Ticking another rule keeps the parameters already typed; a second tick on the same place
  // clears them.
  expect(tick(chosenType(column).funs, numbers!.funs, 1)[0]!.parameter).toEqual(['1', '9'])
  expect(tick(chosenType(column).funs, numbers!.funs, 0)[0]).toEqual({})
  chooseType(column, free!)
  expect(chosenType(column)).toEqual({ name: '不限', value: 'text', funs: [] })
})
