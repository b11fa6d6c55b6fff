/*
 * Searches the app's source text for names of pictures and sounds, and compares them with the
 * icons and the files in `app/static`.
 */
import { existsSync } from 'node:fs'
import icons from 'virtual:icons'
import { expect, test } from 'vitest'

const sources = import.meta.glob<string>(['./**/*.{ts,vue}', '!./**/*.test.ts'], {
  query: '?raw',
  import: 'default',
  eager: true,
})
/**
 * The folders in which a bare name is looked up; the empty one covers names that already contain
 * their folder.
 */
const shelves = ['', 'vip/', 'filepng/', 'sounds/']

const named = (quoted: RegExp) =>
  Object.entries(sources).flatMap(([file, text]) =>
    [...text.matchAll(quoted)].map(([, name]) => ({ file, name: name! })),
  )

test('every picture and sound that the app names is there', () => {
  const all = named(/['"`/]([\w/-]+\.(?:png|jpg|mp3|wav))['"`]/g)
  const isThere = (name: string) => Object.hasOwn(icons, name) || existsSync(`app/static/${name}`)
  // If the pattern matched nothing, the next check would pass without having tested anything.
  expect(all).not.toEqual([])
  expect(all.filter(({ name }) => !shelves.some((shelf) => isThere(shelf + name.replace(/^.*static\//, ''))))).toEqual(
    [],
  )
})

test('pages show icons by picture(), since an icon has no file of its own', () => {
  const addresses = named(/[ (]src="\/?([\w/-]+\.png)"/g)
  expect(addresses.filter(({ name }) => Object.hasOwn(icons, name))).toEqual([])
})
