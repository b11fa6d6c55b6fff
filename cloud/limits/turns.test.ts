import { expect, test } from 'vitest'
import { Turns } from './turns.ts'

test('requests get their turns in the order in which they come, but no caller more than his limit at once', async () => {
  const turns = new Turns({ each: 2, all: 3 })
  const working: string[] = []
  const endTurn: Record<string, () => void> = {}
  const come = (name: string, size?: number) =>
    turns.take(name[0]!, size).then((end) => {
      working.push(name)
      endTurn[name] = end
    })
  const now = async () => {
    await new Promise((resolve) => setImmediate(resolve))
    return working.splice(0)
  }
  for (const name of ['a1', 'a2', 'a3', 'b1', 'b2', 'c1']) void come(name)
  expect(await now()).toEqual(['a1', 'a2', 'b1'])
  endTurn.b1!()
  endTurn.b1!()
  expect(await now()).toEqual(['b2'])
  endTurn.a1!()
  expect(await now()).toEqual(['a3'])
  for (const name of ['a2', 'a3', 'b2']) endTurn[name]!()
  expect(await now()).toEqual(['c1'])
  // a request above the caller's limit counts as the whole limit
  void come('d1', 9)
  void come('e1')
  expect(await now()).toEqual(['d1'])
  endTurn.c1!()
  expect(await now()).toEqual(['e1'])
})

test('a caller who sends many requests at once lets others have their turns in between', async () => {
  const turns = new Turns({ each: 1, all: 1 })
  const order: string[] = []
  const come = async (name: string) => {
    const end = await turns.take(name[0]!)
    order.push(name)
    setImmediate(end)
  }
  await Promise.all(['a1', 'a2', 'a3', 'a4', 'b1', 'c1', 'b2'].map(come))
  expect(order).toEqual(['a1', 'a2', 'b1', 'c1', 'a3', 'b2', 'a4'])
})

test('a request is refused after a while, and at once if too many wait already', async () => {
  const turns = new Turns({ each: 2, all: 2, longestWait: 20, mostWaiting: 2 })
  const end = await turns.take('a', 2)
  const tooMany = { status: 503 }
  await Promise.all(['b', 'c', 'd'].map((who) => expect(turns.take(who)).rejects.toMatchObject(tooMany)))
  const next = turns.take('e')
  end()
  await expect(next).resolves.toBeTypeOf('function')
})
