/*
 * Calls the component's method on a plain object, without mounting it, while saving to the phone
 * is mocked.
 */
import { expect, test, vi } from 'vitest'
import { savePicture } from '#app/kit/files.ts'
import shareMaster from './share-master.vue'

vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn() }))
vi.mock('#app/kit/files.ts', () => ({ savePicture: vi.fn() }))

test('a poster that the phone could not save comes back, so that the user can try again', async () => {
  const { data, methods } = shareMaster as any
  // Data and methods share one object, so `this.show` inside saveImage is the value asserted
  // below.
  const popup = { ...data(), ...methods, show: true }
  vi.mocked(savePicture).mockRejectedValueOnce(new Error('no permission')).mockResolvedValueOnce(true)
  await popup.saveImage()
  expect(popup.show).toBe(true)
  await popup.saveImage()
  expect(popup.show).toBe(false)
})
