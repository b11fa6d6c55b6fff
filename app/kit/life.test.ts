/*
 * Checks, with fake timers, that bus events reach handlers in order and that ending a `Life`
 * silences what was started through it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { emit, off, on } from './bus.ts'
import { Life } from './life.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  for (const event of ['saved', 'other']) off(event)
})

test('all handlers get the sent object itself, in the order in which they were added, even if one removes itself', () => {
  const heard: unknown[] = []
  const life = new Life()
  life.once('saved', (payload) => heard.push(['once', payload]))
  on('saved', (payload) => heard.push(['always', payload]))
  const record = {}
  emit('saved', record)
  emit('saved', record)
  expect(heard).toEqual([
    ['once', record],
    ['always', record],
    ['always', record],
  ])
  // `toEqual` above would also accept an equal copy, so identity needs its own check.
  expect((heard[0] as unknown[])[1]).toBe(record)
})

test('timers and listeners end with their page', async () => {
  const done = vi.fn()
  const life = new Life()
  life.later(100, done)
  life.every(10, done)
  life.on('saved', done)
  void life.next('other').then(done)
  life.end()
  life.later(1, done)
  emit('saved')
  emit('other')
  // Left running, the 10 ms interval alone would call `done` 100 times in this span; the async
  // variant also lets a resolved `next` reach its `then`.
  await vi.advanceTimersByTimeAsync(1000)
  expect(done).not.toHaveBeenCalled()
})
