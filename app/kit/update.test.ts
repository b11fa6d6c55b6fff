/*
 * Checks that `done` resolves through `stop()` alone: the mocked `askPhone` never settles, so only
 * the promise that `stop()` resolves can end the race in `installPackage`.
 */
import { expect, test, vi } from 'vitest'
import { askPhone } from './bridge.ts'
import { installPackage } from './update.ts'

vi.mock('./bridge.ts', () => ({ askPhone: vi.fn(() => new Promise(() => {})), onPhone: () => () => {} }))
vi.mock('./files.ts', () => ({ fullAddress: (address: string) => address }))

test('a download ends when the user stops it, also while the phone has no network', async () => {
  const { done, stop } = installPackage('/files/office.apk', () => {})
  stop()
  await done
  expect(askPhone).toHaveBeenLastCalledWith('Update', 'stop')
})
