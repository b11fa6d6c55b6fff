/*
 * Calls the component's methods on a plain object under fake timers and expects three requests in
 * order: page 2 for the text, the new search once the typing pause is over, then page 2 again.
 */
import { expect, test, vi } from 'vitest'
import { Life } from '#app/kit/life.ts'
import NoCombox from './combox-no.vue'

test('a user who scrolls the old suggestions while he types misses none of the new ones', () => {
  vi.useFakeTimers()
  const asked: unknown[] = []
  const field: any = {
    ...NoCombox.data!.call({ value: '' } as any, {} as any),
    ...NoCombox.methods,
    isLoad: 'more',
    searchText: '纸',
    $life: new Life(),
    $emit: (event: string, what: unknown) => event !== 'update:value' && asked.push(what),
  }
  field.typed({ target: { value: '纸' } })
  field.pull()
  vi.advanceTimersByTime(1000)
  field.pull()
  vi.useRealTimers()
  expect(asked).toEqual([['纸', 2], '纸', ['纸', 2]])
})
