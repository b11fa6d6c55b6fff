/*
 * Lets the loading of a page fail in `makePage`, and checks which page comes back and what the
 * user is told. The mocked server check decides between a second try and the network message.
 */
import { expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import { isServerReachable } from './cloud.ts'
import { modal, toast } from './dialogs.ts'
import { makePage, usePages } from './stack.ts'

vi.mock('./cloud.ts', () => ({ isServerReachable: vi.fn(async () => true) }))
// `modal` answers undefined, like a user who declines, so nothing touches `history` or `location`.
vi.mock('./dialogs.ts', () => ({ modal: vi.fn(), toast: vi.fn(), waitBriefly: (file: unknown) => file }))

const page: Component = { name: 'page' }

test.each([
  ['the server restarts, and the app opens the page at the second try', 1, true, { component: page }, 0, 0],
  ['there is a newer version of the app, and the user is asked to load it', 2, true, undefined, 1, 0],
  ['the phone has no network, and the user is told so', 1, false, undefined, 0, 1],
])('the request for the file of a page fails: %s', async (_, losses, reached, expected, questions, messages) => {
  vi.clearAllMocks()
  vi.mocked(isServerReachable).mockResolvedValue(reached)
  const load = vi.fn(async () => {
    // The current call is already counted: with one loss the first call throws and the second
    // returns the page.
    if (load.mock.calls.length <= losses) throw new Error('lost')
    return page
  })
  usePages({ has: () => true, load, window: () => ({}), tabs: [], entry: '' })
  const made = await makePage({ route: 'one', options: {} })
  expect(made && { component: made.component }).toEqual(expected)
  expect([vi.mocked(modal).mock.calls.length, vi.mocked(toast).mock.calls.length]).toEqual([questions, messages])
})
