/*
 * Checks that a friend's name and account, left in `da` on the way to a form, reach only the
 * record for which they were meant. `addFromFriend` supplies the address to open, `newColleagueAt`
 * loads a new record at an address, and the record takes over only what that address names as
 * well.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { pageData } from '#app/common/page/page.ts'
import { addFromFriend } from '#app/components/list-master/friends.ts'
import { testList } from '#app/components/list-master/testing.ts'
import { parseAddress } from '#app/kit/address.ts'
import friends from '#app/pages/tabbar/tabbar-2/data.ts'
import staff from '#app/pages/tabbar/tabbar-5/group/personnel/staff/data.ts'
import { emptyRecord, heads } from '#app/words/heads.ts'
import type { Editor } from './editor.ts'
import { modeOf } from './modes.ts'

beforeEach(() => {
  da.gid = 'firm'
})

function newColleagueAt(url: string): Doc {
  const { columns } = staff.tb_options
  const fa = { ...pageData(staff), Col: emptyRecord(columns), headArr: heads(columns) }
  const $page = { options: parseAddress(url).options }
  // Without `str` in the address the old `da.byValue` stays, as a leftover that the load must
  // ignore.
  da.byValue = $page.options.str ?? da.byValue
  return modeOf('id').load!({ fa, $page, pending: { later: vi.fn() } } as unknown as Editor, 'firm') as Doc
}

test('the account of a hired friend goes into his own staff record, and not into that of the next colleague', () => {
  const list = testList(friends)
  const adopted = (nickname: string) => {
    list.pressedFriend = { _id: nickname, nickname, nickname_fid: `${nickname}!` }
    addFromFriend(list, '/staff/Edit')
    return String(vi.mocked(list.$href).mock.lastCall![0])
  }
  expect(newColleagueAt(adopted('周师傅'))).toMatchObject({ name: '周师傅', name_fid: '周师傅!' })

  // the form for the friend failed to load, and his name is still in `da`
  adopted('周师傅')
  da.byValue = '周师傅'
  const typed = newColleagueAt('/staff/Edit?id=firm&back=1')
  expect([typed.name, typed.name_fid]).toEqual(['', undefined])

  // Adopted again because the load before has emptied `da`. The next address has a `str` but no
  // `friend`, so the account isn't taken over.
  adopted('周师傅')
  expect(newColleagueAt('/staff/Edit?id=firm&back=1&str=王师傅').name_fid).toBeUndefined()
})
