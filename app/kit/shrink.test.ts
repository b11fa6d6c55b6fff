import { expect, test, vi } from 'vitest'
import { kindOfFile, PICTURE } from '#model/chat.ts'
import { extensionOf } from '#model/files.ts'
import { shrink } from './shrink.ts'

test.each(['照片.jpg', 'IMG_1.JPG', 'scan.Jpg', 'web.jpeg', 'bare'])(
  'a photo named %s is a picture to all',
  async (name) => {
    vi.stubGlobal('createImageBitmap', async () => ({ width: 10, height: 10 }))
    const sent = await shrink(new File(['x'], name, { type: 'image/jpeg' }))
    expect(kindOfFile(extensionOf(sent.name))).toBe(PICTURE)
  },
)
