import { existsSync } from 'node:fs'
import { expect, test } from 'vitest'

const sources = import.meta.glob<string>(['./**/*.{ts,vue}', '!./**/*.test.ts'], {
  query: '?raw',
  import: 'default',
  eager: true,
})
const shelves = ['', 'vip/', 'filepng/', 'sounds/'].map((shelf) => `app/static/${shelf}`)

test('every picture and sound that the app names is there', () => {
  const named = Object.entries(sources).flatMap(([file, text]) =>
    [...text.matchAll(/['"`/]([\w/-]+\.(?:png|jpg|mp3|wav))['"`]/g)].map(([, name]) => ({
      file,
      name: name!.replace(/^.*static\//, ''),
    })),
  )
  expect(named).not.toEqual([])
  expect(named.filter(({ name }) => !shelves.some((shelf) => existsSync(shelf + name)))).toEqual([])
})
