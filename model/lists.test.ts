import { expect, test } from 'vitest'
import { mergeLists } from './lists.ts'

test.each([
  ['only one user changes the list', 'ab', 'cb', 'ab', 'cb'],
  ['each puts something in', 'a', 'ab', 'ac', 'abc'],
  ['each takes something out', 'abc', 'bc', 'ab', 'b'],
  ['both take out the same', 'ab', 'a', 'a', 'a'],
  ['both put in the same', 'a', 'ab', 'ab', 'ab'],
  ['one takes out what the other changes', 'ab', 'a', 'ac', 'ac'],
  ['both change the same', 'a', 'b', 'c', 'bc'],
  ['one adds where the other changes the first', 'ab', 'abc', 'db', 'dbc'],
  ['one takes out the first, and both add', 'ab', 'abc', 'bd', 'bcd'],
  ['one of two alike goes', 'aa', 'a', 'aab', 'ab'],
  ['both take out one of two alike', 'aa', 'a', 'ab', 'ab'],
])('%s: from %s came %s and %s', (_, before, mine, theirs, both) => {
  const [from, one, other] = [before, mine, theirs].map((letters) => [...letters].map((name) => ({ name, sex: '1' })))
  const stored = other!.map(({ name, sex }) => ({ sex, name }))
  expect(mergeLists(from!, one!, stored).map((element: any) => element.name)).toEqual([...both])
})
