import { expect, test } from 'vitest'
import type { Filter } from '#model/request.ts'
import { count, insert } from './index.ts'
import { testDatabase } from './testing.ts'

const many = <T>(length: number, make: (at: number) => T) => Array.from({ length }, (_, at) => make(at))

// comparing each wanted value with each in the list would take hours, and no user would be served meanwhile
test('a search for thousands of values in a long list answers at once', async () => {
  const db = await testDatabase(['T_friend'])
  await insert(db, 'T_friend', [
    { numbers: many(300_000, (at) => at % 10), texts: many(200_000, (at) => `${at % 10}`), mixed: ['b', 7] },
  ])
  const finds = (matchObj: Filter) => count(db, 'T_friend', matchObj)
  const [numbers, texts] = [many(50_000, (at) => 10 + at), many(50_000, (at) => `x${at}`)]
  expect([await finds({ numbers: { $in: numbers } }), await finds({ texts: { $in: texts } })]).toEqual([0, 0])
  expect([await finds({ mixed: { $in: [...numbers, 7] } }), await finds({ mixed: { $in: [...texts, 'b'] } })]).toEqual([
    1, 1,
  ])
  // a search for the number 3 also finds the text "3", but a search for the text "7" does not find the number 7
  expect(await finds({ texts: { $in: [...numbers, 3] } })).toBe(1)
  expect(await finds({ mixed: { $in: [...texts, '7'] } })).toBe(0)
  await expect(finds({ texts: { $regex: 'a'.repeat(201) } })).rejects.toThrow('搜索内容过长')
})
