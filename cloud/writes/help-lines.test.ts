/*
 * Merges sent help lines with the stored ones and compares texts and flags, first as an ordinary
 * user, then as the administrator. In the expected texts a minus at the end marks a hidden line.
 */
import { expect, test } from 'vitest'
import { mergeHelp } from './help-lines.ts'

const line = (text: string, { show = true, disabled = false } = {}) => ({ text, show, disabled })
const stored = { List: [line('甲'), line('锁', { disabled: true }), line('藏', { show: false }), line('乙')] }

test.each([
  ['nothing changed', stored.List, ['甲', '锁', '藏-', '乙']],
  [
    'a line added with flags of its own',
    [...stored.List, line('新', { disabled: true })],
    ['甲', '锁', '藏-', '乙', '新'],
  ],
  ['a locked line changed', [line('甲'), line('改'), line('藏'), line('乙')], ['甲', '锁', '改', '藏-', '乙']],
  ['everything deleted', [], ['锁']],
  ['a hidden line reworded stays hidden', [line('甲'), line('锁'), line('改'), line('乙')], ['甲', '锁', '改-', '乙']],
])('%s', (_name, List, expected) => {
  const merged = mergeHelp(stored, { List }, false).List as ReturnType<typeof line>[]
  expect(merged.map(({ text, show }) => text + (show ? '' : '-'))).toEqual(expected)
  // What an ordinary user sends can't lock a line: 新 arrives with `disabled` set and still comes
  // out unlocked, while 锁 stays locked even if it was deleted or reworded.
  expect(merged.filter(({ disabled }) => disabled).map(({ text }) => text)).toEqual(['锁'])
})

test('the administrator’s word counts, and other kinds of page stay', () => {
  const { List, Edit } = mergeHelp(stored, { Edit: [line('丙', { disabled: true })] }, true)
  expect(List).toEqual(stored.List)
  expect(Edit).toEqual([line('丙', { disabled: true })])
})
