/*
 * Calls the component's `upload` on a plain object and lets the answers arrive in a chosen order,
 * to see which picture the form keeps.
 */
import { expect, test, vi } from 'vitest'
import { upload } from '#app/kit/files.ts'
import ImageMaster from './image-master.vue'

vi.mock('#app/kit/files.ts', () => ({ upload: vi.fn() }))
vi.mock('#app/kit/dialogs.ts', () => ({ waitFor: (work: unknown) => work }))

test('while a picture is still uploading, the user can crop the next one; the form shows the picture that he cropped last', async () => {
  const [first, second] = ['甲', '乙'].map((name) => new File([], name)) as [File, File]
  const arrive: Record<string, () => void> = {}
  // An upload stays pending until the test calls `arrive` under its file name; sending the same
  // name again replaces that entry.
  vi.mocked(upload).mockImplementation((_, name) => new Promise((go) => (arrive[name] = () => go(name))))
  const { methods } = ImageMaster as any
  const form = { ...methods, myCol: {}, chosen: first, $emit: vi.fn() }
  const uploads = [form.upload(first)]
  form.chosen = second
  arrive['甲']!()
  await uploads[0]
  expect(form.chosen).toBe(second)
  expect(form.myCol.images).toBe('甲')

  // 甲 is sent last but answered first, so the late answer for 乙 must not replace it.
  uploads.push(form.upload(second), form.upload(first))
  arrive['甲']!()
  await uploads[2]
  arrive['乙']!()
  await uploads[1]
  expect(form.myCol.images).toBe('甲')
})
