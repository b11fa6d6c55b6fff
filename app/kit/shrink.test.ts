/*
 * Runs `shrink` with stubbed browser functions, once where only the name may change and once where
 * drawing fails.
 */
import { expect, test, vi } from 'vitest'
import { kindOfFile, PICTURE } from '#model/chat.ts'
import { extensionOf } from '#model/files.ts'
import { shrink } from './shrink.ts'

test.each(['照片.jpg', 'IMG_1.JPG', 'scan.Jpg', 'web.jpeg', 'bare'])(
  'a photo named %s is sent with a name by which other phones show it as a picture',
  async (name) => {
    // So small a picture needs no canvas: `scan.Jpg` becomes `scan.jpg`, `bare` becomes
    // `bare.jpg`, and `IMG_1.JPG` stays.
    vi.stubGlobal('createImageBitmap', async () => ({ width: 10, height: 10 }))
    const sent = await shrink(new File(['x'], name, { type: 'image/jpeg' }))
    expect(kindOfFile(extensionOf(sent.name))).toBe(PICTURE)
  },
)

test('a photo that is too large for the memory of the phone is sent as it is', async () => {
  const withoutMemory = { getContext: () => null }
  // 4000 pixels exceed 2048, so a canvas is needed; its missing context throws, and `shrink` falls
  // back to the file.
  vi.stubGlobal('createImageBitmap', async () => ({ width: 4000, height: 3000, close() {} }))
  vi.stubGlobal('document', { createElement: () => withoutMemory })
  const photo = new File(['x'], '收据.jpg', { type: 'image/jpeg' })
  expect(await shrink(photo)).toBe(photo)
})
