/*
 * Applies changes to the same three help lines and checks what a user, or the administrator, can
 * bring about. Each result is written as a list of short texts, which show text, visibility and
 * lock at once.
 */
import { expect, test } from 'vitest'
import { applyHelp } from './help.ts'
import type { HelpChange } from './help.ts'

const line = (text: string, more = {}) => ({ text, show: true, disabled: false, ...more })
/**
 * `applyHelp` copies these lines before it changes them, so the tests can share them.
 */
const stored = [line('甲'), line('锁', { disabled: true }), line('藏', { show: false })]
const read = (changes: HelpChange[], byAdministrator = false) =>
  applyHelp(stored, changes, byAdministrator).map(
    ({ text, show, disabled }) => text + (show ? '' : '-') + (disabled ? '!' : ''),
  )

// No stored line has the text 旧. A change of it that brings a new text adds a line, so that
// neither user's text is lost; without a text it does nothing.
test.each<[string, HelpChange[], string[]]>([
  ['nothing', [], ['甲', '锁!', '藏-']],
  [
    'a new line marked as locked, though only the administrator can lock lines',
    [line('新', { disabled: true })],
    ['甲', '锁!', '藏-', '新'],
  ],
  ['another text for a line', [{ ...line('乙'), was: '甲' }], ['乙', '锁!', '藏-']],
  ['the deletion of a line', [{ was: '甲' }], ['锁!', '藏-']],
  ['another text for a hidden line, which stays hidden', [{ ...line('见'), was: '藏' }], ['甲', '锁!', '见-']],
  ['changes of a locked line, which stays', [{ was: '锁' }, { ...line('改'), was: '锁' }], ['甲', '锁!', '藏-']],
  [
    'another text for a line that a colleague has changed meanwhile',
    [{ ...line('丙'), was: '旧' }],
    ['甲', '锁!', '藏-', '丙'],
  ],
  ['the deletion of a line that a colleague has deleted before', [{ was: '旧' }], ['甲', '锁!', '藏-']],
])('a user who edits the help for the pages of a table sends %s', (_, changes, expected) => {
  expect(read(changes)).toEqual(expected)
})

test('changes that come twice are made once', () => {
  // On the second run 甲 is gone, but the change finds 乙 by its new text and adds no second line.
  const changes = [line('新'), { ...line('乙'), was: '甲' }, { was: '藏' }]
  const once = applyHelp(stored, changes, false)
  expect(applyHelp(once, changes, false)).toEqual(once)
})

test('the administrator hides lines (-), locks them (!), and deletes locked ones', () => {
  expect(read([{ was: '锁' }, { ...line('甲', { show: false, disabled: true }), was: '甲' }], true)).toEqual([
    '甲-!',
    '藏-',
  ])
})
