/*
 * Checks who may begin, who waits and who is refused when turns run out. Callers are the first
 * letters of the request names, so a1 and a2 share one limit. Each test holds turns, lets others
 * queue up behind them, and ends turns to see who comes next.
 */
import { expect, test } from 'vitest'
import { Turns } from './turns.ts'

test('a request waits while its caller has two turns, or all callers together have three', async () => {
  const turns = new Turns({ each: 2, all: 3 })
  const working: string[] = []
  const endTurn: Record<string, () => void> = {}
  const request = (name: string, size?: number) =>
    turns.take(name[0]!, size).then((end) => {
      working.push(name)
      endTurn[name] = end
    })
  const begunSince = async () => {
    await new Promise((resolve) => setImmediate(resolve))
    return working.splice(0)
  }
  for (const name of ['a1', 'a2', 'a3', 'b1', 'b2', 'c1']) void request(name)
  expect(await begunSince()).toEqual(['a1', 'a2', 'b1'])
  endTurn.b1!()
  // Ending a turn twice must free it once: otherwise c1 would begin together with b2.
  endTurn.b1!()
  expect(await begunSince()).toEqual(['b2'])
  endTurn.a1!()
  expect(await begunSince()).toEqual(['a3'])
  for (const name of ['a2', 'a3', 'b2']) endTurn[name]!()
  expect(await begunSince()).toEqual(['c1'])
  // a request of size 9 counts as 2, which is the caller's limit
  void request('d1', 9)
  void request('e1')
  expect(await begunSince()).toEqual(['d1'])
  endTurn.c1!()
  expect(await begunSince()).toEqual(['e1'])
})

test('a caller who sends many requests at once lets others have their turns in between', async () => {
  const turns = new Turns({ each: 1, all: 1 })
  const order: string[] = []
  const request = async (name: string) => {
    const end = await turns.take(name[0]!)
    order.push(name)
    setImmediate(end)
  }
  await Promise.all(['a1', 'a2', 'a3', 'a4', 'b1', 'c1', 'b2'].map(request))
  // Once a2 gets its turn, a moves behind b and c in the queue; after b1 and c1, a3 comes before
  // b2 for the same reason.
  expect(order).toEqual(['a1', 'a2', 'b1', 'c1', 'a3', 'b2', 'a4'])
})

test('a request that has waited too long is refused; if too many are waiting, a new one is refused without a wait', async () => {
  const turns = new Turns({ each: 2, all: 2, longestWait: 20, mostWaiting: 2 })
  const end = await turns.take('a', 2)
  const tooMany = { status: 503 }
  // While a holds both turns, b and c wait 20 ms in vain, and d is refused at once as the third to
  // wait.
  await Promise.all(['b', 'c', 'd'].map((who) => expect(turns.take(who)).rejects.toMatchObject(tooMany)))
  // May wait only because b and c have left the queue.
  const next = turns.take('e')
  end()
  await expect(next).resolves.toBeTypeOf('function')
})
