import { expect, test } from 'vitest'
import { mergeLists } from './lists.ts'

test.each([
  ['only one user changes the list', 'ab', 'cb', 'ab', 'cb'],
  ['both users add an element', 'a', 'ab', 'ac', 'abc'],
  ['one user deletes the first element, and the other user the last', 'abc', 'bc', 'ab', 'b'],
  ['both users delete the same element', 'ab', 'a', 'a', 'a'],
  ['both users add the same element', 'a', 'ab', 'ab', 'ab'],
  ['one user deletes the element that the other changes', 'ab', 'a', 'ac', 'ac'],
  ['both users change the same element', 'a', 'b', 'c', 'bc'],
  ['one user adds an element, and the other changes the first', 'ab', 'abc', 'db', 'dbc'],
  ['one user deletes the first element, and both add one', 'ab', 'abc', 'bd', 'bcd'],
  ['one user deletes one of two equal elements', 'aa', 'a', 'aab', 'ab'],
  ['both users delete one of two equal elements', 'aa', 'a', 'ab', 'ab'],
])('%s: %s, changed to %s and %s, becomes %s', (_, before, mine, theirs, both) => {
  const [from, one, other] = [before, mine, theirs].map((letters) => [...letters].map((name) => ({ name, sex: '1' })))
  const stored = other!.map(({ name, sex }) => ({ sex, name }))
  expect(mergeLists(from!, one!, stored).map((element: any) => element.name)).toEqual([...both])
})
