/*
 * Checks in which order waiting turns start: `come` notes a name when its turn begins, and `now`
 * lets pending promises run and empties the list, so each check sees only new starts.
 */
import { expect, test } from 'vitest'
import { Turns } from './turns.ts'

test('everybody gets his share, in the order of coming, and no more', async () => {
  const turns = new Turns({ each: 2, all: 3 })
  const working: string[] = []
  const over: Record<string, () => void> = {}
  const come = (name: string, size?: number) =>
    turns.take(name[0]!, size).then((end) => {
      working.push(name)
      over[name] = end
    })
  const now = async () => {
    await new Promise((resolve) => setImmediate(resolve))
    return working.splice(0)
  }
  for (const name of ['a1', 'a2', 'a3', 'b1', 'b2', 'c1']) void come(name)
  expect(await now()).toEqual(['a1', 'a2', 'b1'])
  over.b1!()
  // The second call must free nothing, or c1 would start along with b2.
  over.b1!()
  expect(await now()).toEqual(['b2'])
  over.a1!()
  expect(await now()).toEqual(['a3'])
  for (const name of ['a2', 'a3', 'b2']) over[name]!()
  expect(await now()).toEqual(['c1'])
  // what is larger than a share takes all of it
  void come('d1', 9)
  // d1 counts as 2 and c1 holds 1, which makes 3, so e1 waits.
  void come('e1')
  expect(await now()).toEqual(['d1'])
  over.c1!()
  expect(await now()).toEqual(['e1'])
})
