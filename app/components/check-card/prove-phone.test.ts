/*
 * Runs the component's data and methods as a plain object, with no page drawn, and moves the clock
 * by hand to see how long a proof lasts.
 */
import { afterEach, expect, test } from 'vitest'
import { turnClock } from '#model/clock.ts'
import { Life } from '#app/kit/life.ts'
import ProvePhone from './prove-phone.vue'

const MINUTE = 60_000

afterEach(() => turnClock())

test('the proof of a new number expires while the phone sleeps: the next save asks for a new code', async () => {
  const question: any = {
    ...ProvePhone.data!.call({} as any, {} as any),
    ...ProvePhone.methods,
    check: { telphone: () => true },
    $life: new Life(),
  }
  const save = () => question.ask({ telphone: '13700000003' }, { _id: 'u', telphone: '13700000001' })
  turnClock(0)
  // Not awaited yet: the promise settles only once `checked` brings the answer.
  const firstSave = save()
  question.checked(1, 'proof')
  expect(await firstSave).toBe(true)
  turnClock(8 * MINUTE)
  expect(await save()).toBe(true)
  // Only three minutes after the second save, so using a proof does not renew it.
  turnClock(11 * MINUTE)
  void save()
  expect(question.show).toBe(true)
})
