/*
 * Calls keepDraft on minimal fake forms and then reads the storage keys to see which drafts
 * survive. Storage is shared between the tests, so it is emptied after each.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { DAY, turnClock } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { col } from '#app/words/columns.ts'
import { getStorage, keysUnder, removeStorage } from '#app/kit/storage.ts'
import { keepDraft } from './draft.ts'

vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {}, removeItem: () => {} })
afterEach(() => {
  turnClock()
  for (const key of keysUnder('draft')) removeStorage(key)
})

const WEEK = 7 * DAY
/**
 * The two names differ, so the form counts as unsaved; otherwise keepDraft would remove its draft.
 * The `_id` option becomes part of the storage key.
 */
const changedForm = (_id: string): any => ({
  $page: { route: 'pages/x/Edit', options: { _id } },
  fa: { opid: '_id', tb_options: { columns: [col('name', '名称', 'text')] } },
  myCol: { _id, name: '新' },
  untouched: { _id, name: '旧' },
  generated: {},
  formKey: _id,
  writer: '',
  ready: true,
})

test('when a user leaves a form, the phone deletes drafts that are older than a week', () => {
  turnClock(1e12)
  keepDraft(changedForm('r1'))
  turnClock(1e12 + WEEK)
  keepDraft(changedForm('r2'))
  // At exactly one week r1 still counts as fresh; one millisecond later it goes, while r2 is 1 ms
  // old.
  expect(keysUnder('draft')).toHaveLength(2)
  turnClock(1e12 + WEEK + 1)
  keepDraft(changedForm('r3'))
  expect(keysUnder('draft')).toEqual([expect.stringContaining('r2'), expect.stringContaining('r3')])
})

test('two users of a phone have a draft each of the same form', () => {
  // Both drafts share one storage key, so only different formKeys stop the second from replacing
  // the first.
  for (const writer of ['ours', 'theirs']) keepDraft({ ...changedForm('r4'), formKey: `form of ${writer}`, writer })
  const drafts = getStorage<Doc>(keysUnder('draft').find((key) => key.includes('r4'))!)!
  expect(Object.values(drafts).map(({ uid }) => uid)).toEqual(['ours', 'theirs'])
})

test('a user who leaves a form before his rights have arrived keeps his earlier draft of it', () => {
  keepDraft(changedForm('r5'))
  // A locked form never counts as unsaved, so without keepDraft's early return this call would
  // delete the draft.
  keepDraft({ ...changedForm('r5'), locked: true })
  expect(keysUnder('draft')).toEqual([expect.stringContaining('r5')])
})
