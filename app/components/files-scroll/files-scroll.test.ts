/*
 * Runs `clear_hidd` on a bare object that has only `files`, without mounting the component.
 */
import { expect, test, vi } from 'vitest'
import { modal } from '#app/kit/dialogs.ts'
import FilesScroll from './files-scroll.vue'

vi.mock('#app/kit/dialogs.ts', () => ({ modal: vi.fn() }))

test.each([
  ['all files', undefined, ['丙']],
  ['one file', 0, ['乙', '丙']],
])('a user who deletes %s keeps a new file that arrives while the app asks him to confirm', async (_, place, left) => {
  const files = ['甲', '乙'].map((name) => ({ name }))
  // The file arrives while the question is open; `push` returns the new length 3, which as `true`
  // also stands for the user's consent.
  vi.mocked(modal).mockImplementationOnce(async () => Boolean(files.push({ name: '丙' })))
  const { clear_hidd } = (FilesScroll as any).methods
  await clear_hidd.call({ files }, place)
  expect(files.map(({ name }) => name)).toEqual(left)
})
