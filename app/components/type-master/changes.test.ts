/*
 * Calls the form component's own `change` and `leave` on a hand-made object instead of mounting
 * it. Fake timers drive the delay between typing and reporting, and `reports` collects each
 * event's kind with the field's value.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { col } from '#app/words/columns.ts'
import { fieldOf } from '#app/fields/index.ts'
import { Life } from '#app/kit/life.ts'
import { Pending } from '#app/kit/pending.ts'
import TypeMaster from './type-master.vue'

let reports: unknown[] = []

function formField(type: string, storedValue: unknown) {
  const column = col('field', '数量', type)
  const row = { ind: 0, column, type: fieldOf(type), locked: false, required: false }
  const form: any = {
    ...TypeMaster.methods,
    fa: {},
    myCol: { field: storedValue },
    pending: new Pending(new Life()),
    unreportedChanges: new Map(),
    typedValues: new Map(),
    // The value is read out at the moment of the event, so later typing cannot alter an entry
    // already collected.
    $emit: (_: string, [, kind, { field }]: any) => reports.push([kind, field]),
  }
  return { type: (text: string) => form.change(row, text), leave: () => form.leave(row) }
}

beforeEach(() => {
  vi.useFakeTimers()
  reports = []
  return () => vi.useRealTimers()
})

test('the form gets the number half a second after each digit, and learns when the user leaves the field', () => {
  const { type, leave } = formField('number', '')
  type('1')
  vi.advanceTimersByTime(300)
  type('12')
  vi.advanceTimersByTime(200)
  // The second digit, at 300 ms, does not postpone the first report. That report comes at 500 ms
  // and carries the current '12', not '1'.
  expect(reports).toEqual([['calculate', '12']])
  vi.advanceTimersByTime(300)
  leave()
  vi.advanceTimersByTime(500)
  expect(reports).toEqual([
    ['calculate', '12'],
    ['calculate', '12'],
    ['valueCheck', '12'],
  ])
})

test.each([
  ['a long text is reported when the user leaves it', 'textarea', '易碎', ['calculate', 'valueCheck']],
  ['a user who types the old value again has changed nothing', 'number', '5', ['valueCheck']],
])('%s', (_, kind, text, kinds) => {
  // Both cases start from a stored '5'; emptying and refilling the number field ends there again,
  // so no 'calculate' follows.
  const { type, leave } = formField(kind, '5')
  type('')
  type(text)
  leave()
  vi.advanceTimersByTime(500)
  expect(reports.map((one: any) => one[0])).toEqual(kinds)
})
