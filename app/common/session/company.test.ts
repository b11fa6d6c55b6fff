/*
 * Tests how the app settles in which company a user works, and what he may do there. A fake
 * `rowsOf` answers from `companies`, `staffIn` and `permission`, which a test may change before or
 * between calls, and a plain object plays the phone's storage. `getGroupInfo` fills the shared
 * `da` with the company and the staff record, from which `setPermission` derives the rights on a
 * page; `getLook` marks tiles from a matrix handed to it. `da`, the storage and the mocks outlive
 * a test, so they are reset before each one.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Datar, Doc } from '#model/request.ts'
import { on, once } from '#app/kit/bus.ts'
import { TOKEN_KEY } from '#app/kit/cloud.ts'
import { Life } from '#app/kit/life.ts'
import { toast } from '#app/kit/dialogs.ts'
import { da, forgetUser } from '#app/common/data/da.ts'
import { settings } from '#app/common/data/settings.ts'
import { reloadCompanies, getGroupInfo, getStaffData, hasNoCompany, goToCompanyOfRecord, loadShare } from './company.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { setPermission } from '#app/common/page/rights.ts'
import { getLook } from '#app/common/page/tiles.ts'
import { pageData } from '#app/common/page/page.ts'

/**
 * Vitest lifts `vi.mock` above the imports, so the object its factory uses must be hoisted as
 * well. The tests empty this object key by key and never replace it, because the mocked functions
 * hold on to it.
 */
const phone = vi.hoisted((): Record<string, unknown> => ({}))
vi.mock('#app/kit/storage.ts', () => ({
  getStorage: (key: string) => phone[key],
  setStorage: (key: string, value: unknown) => void (phone[key] = value),
}))
vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn() }))
vi.mock('#app/common/request/request.ts', () => ({ rowsOf: vi.fn(), zuvData: vi.fn(async () => ({ total: 2 })) }))

/**
 * The fake `rowsOf` reads these three at each query, so a change takes effect from the next query
 * on, without a new mock.
 */
let companies: Doc[]
let staffIn: string[]
let permission: unknown[] | undefined

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  forgetUser()
  Object.assign(da, { uid: 'anna', share: false, routes: ['pages/x/List'] })
  for (const key of Object.keys(phone)) delete phone[key]
  settings.demoGroupId = 'demo'
  companies = [{ _id: 'own', uid: 'anna' }, { _id: 'A' }, { _id: 'B' }]
  staffIn = ['A', 'B']
  permission = undefined
  vi.mocked(rowsOf).mockImplementation(async ({ tbname, matchObj, lookArr, pushObj }: Partial<Datar>) => {
    if (tbname === 'T_group') return matchObj!._id === 'demo' ? [{ _id: 'demo' }] : companies
    if (tbname !== 'T_staff') return []
    // A staff query without `lookArr` lists the companies in which the user is staff. With
    // `pushObj` each company comes once; without it, repeated ones stay and use up the limit of
    // 500 rows.
    if (!lookArr) return (pushObj ? [...new Set(staffIn)] : staffIn).map((gid) => ({ _id: gid, gid })).slice(0, 500)
    // With `lookArr` the query loads the user's staff record in one company, along with the rights
    // of his position.
    return staffIn.includes(matchObj!.gid as string) ? [{ name: 'Anna', position_fid: { permission } }] : []
  })
})

/**
 * Counts only loads of the staff record, not the queries that list companies.
 */
const staffQueries = () => vi.mocked(rowsOf).mock.calls.filter(([datar]) => datar.lookArr).length

// In the second case "closed" is in no company list, so the choice falls to B, which is marked as
// the main one. In the third nothing is chosen or marked, and the user gets A although his own
// company stands first in the list.
test.each([
  ['the company chosen last', 'own', 'B', 'own'],
  ['his main company when the chosen one is gone', 'closed', 'B', 'B'],
  ['the first company where he is staff', undefined, undefined, 'A'],
])('at the start the user works in %s', async (_, chosen, main, active) => {
  phone.activeGrInd = chosen
  for (const company of companies) if (company._id === main) company.main_bit = '1'
  const heard = vi.fn()
  const stop = on('groupInfo', heard)
  await getGroupInfo()
  stop()
  expect(da).toMatchObject({ gid: active, groupInfo: { _id: active }, groups: companies })
  expect(heard).toHaveBeenCalledExactlyOnceWith(active)
})

// Both companies carry the mark and the stranger's comes first, so only `uid` can tell them apart.
test('a founder goes to his own main company, even if a stranger hires him and marks another company as the main one', async () => {
  companies = [
    { _id: 'trap', main_bit: '1' },
    { _id: 'own', uid: 'anna', main_bit: '1' },
  ]
  await getGroupInfo()
  expect(da.gid).toBe('own')
})

test('a user finds the company where he works, even if a stranger has added him to the staff of another one a thousand times', async () => {
  companies = [{ _id: 'trap' }, { _id: 'A' }]
  staffIn = [...Array(1000).fill('trap'), 'A']
  await getGroupInfo()
  // The second query must name each company once. If the thousand equal entries were not merged,
  // the first 500 rows would all be "trap", and A would be lost. The `{}` leaves the other branch
  // of the `$or` open.
  expect(vi.mocked(rowsOf).mock.calls[1]![0].matchObj).toMatchObject({ $or: [{ _id: { $in: ['trap', 'A'] } }, {}] })
})

test('a user without a company sees the example company', async () => {
  // The staff record of the earlier company is set here to show that it does not survive the move
  // to the example company.
  Object.assign(da, { gid: 'A', staffData: { name: 'Anna' } })
  companies = []
  staffIn = ['del_A']
  await getGroupInfo()
  expect(da).toMatchObject({ gid: 'demo', staffData: '' })
})

test.each([
  ['no room', 'a company', ['A'], false],
  ['room', 'no company', [], true],
])(
  'while the app starts, it leaves %s for the note “您还没有组织” if the user had %s at the last start',
  async (_room, _company, known, hasNone) => {
    phone[TOKEN_KEY] = 'anna.token'
    companies = known.map((_id) => ({ _id }))
    await getGroupInfo()
    // This clears the user's data but not the phone's storage, so the answer on the next line must
    // come from what the last start left there.
    forgetUser()
    expect(hasNoCompany()).toBe(hasNone)
    // Under another token the remembered answer no longer counts, even where it was true a moment
    // ago.
    phone[TOKEN_KEY] = 'bert.token'
    expect(hasNoCompany()).toBe(false)
  },
)

test.each([true, false])(
  'a page opens in the company of its record, if the user still waits for it: %j',
  async (waits) => {
    await getGroupInfo()
    const before = da.gid
    // Answers just the next query, the one for the record; later queries go to the usual fake
    // again.
    vi.mocked(rowsOf).mockResolvedValueOnce([{ gid: 'B' }])
    const page = { fa: pageData(), $page: { isFront: () => waits } }
    expect(await goToCompanyOfRecord(page, 'T_x', 'r1')).toBe(waits)
    expect(da.gid).toBe(waits ? 'B' : before)
  },
)

test('a user who pulls the page down finds that he was hired, promoted or dismissed', async () => {
  const all = companies
  Object.assign(da, { gid: 'demo', groupInfo: { _id: 'demo' } })
  companies = []
  await reloadCompanies()
  // Someone who still has no company stays in the example one, and no message appears.
  expect([da.gid, vi.mocked(toast).mock.calls]).toEqual(['demo', []])
  companies = all
  await reloadCompanies()
  expect(da.gid).toBe('A')
  // The company stays A and only the position changes, so a reload must fetch the staff record
  // even when `gid` is the same.
  permission = [{ tbname: 'T_x', permission: {} }]
  await reloadCompanies()
  expect(da).toMatchObject({ gid: 'A', staffData: { position_fid: { permission } } })
  staffIn = []
  await reloadCompanies()
  expect(da.staffData).toBe('')
})

test('a worker has the rights of the staff record under which he works, even if a newer one says that he has left', async () => {
  vi.mocked(rowsOf).mockResolvedValueOnce([
    { _id: 'newer', state: '3' },
    { _id: 'older', state: '1' },
  ])
  await getStaffData()
  expect(da.staffData).toMatchObject({ _id: 'older' })
})

const LOOK = { look: true, add: false, edit: false, del: false }
const ALL = { look: true, add: true, edit: true, del: true }
/**
 * `table` is spread last, so a test can replace any of the defaults, `tbname` included.
 */
const page = (table: object = {}) =>
  pageData({ tbname: 'T_structure', tb_options: { tbname: '', columns: [{ id: 'a' }], listMode: [] }, ...table } as any)

test('a member may do what his position says, and may only look until it is loaded', async () => {
  permission = [{ tbname: 'T_structure', permission: { ...LOOK, add: true } }]
  phone.activeGrInd = 'A'
  const fa = page()
  // a page goes on as soon as the company is known; until the user's staff record has come, he may only look
  const stop = once('groupInfo', () => {
    // Not awaited on purpose: the next line looks at the rights as they stand before the staff
    // record has arrived.
    void setPermission(fa)
    expect(fa.permission).toEqual(LOOK)
  })
  await getGroupInfo()
  stop()
  // `setPermission` was called once for this page, so that pending call has put the full rights on
  // the same object.
  expect(fa.permission).toEqual({ ...LOOK, add: true })
  // `getGroupInfo` and the waiting page share one load of the staff record.
  expect(staffQueries()).toBe(1)

  const other = page({ tbname: 'T_Product' })
  await setPermission(other)
  // The position names only T_structure, so a page of T_Product gets the right to look, and the
  // user is told why.
  expect(other.permission).toEqual(LOOK)
  expect(toast).toHaveBeenCalledExactlyOnceWith('没有配置权限，联系组织管理员配置')
})

test.each([
  ['members', ALL],
  ['administrator', LOOK],
  ['position', LOOK],
] as const)(
  'if a table has the rights "%s", a member whose position does not name it gets %j',
  async (rights, given) => {
    // The position names T_x while the page shows T_structure, so `rights` alone decides:
    // "members" gives everything, the other two only the right to look.
    permission = [{ tbname: 'T_x', permission: ALL }]
    phone.activeGrInd = 'A'
    await getGroupInfo()
    const fa = page({ rights })
    await setPermission(fa)
    expect(fa.permission).toEqual(given)
  },
)

test('a founder may do everything, and his pages do not load his staff record again', async () => {
  phone.activeGrInd = 'own'
  await getGroupInfo()
  // The third page brings a permission of its own and keeps it, even for a founder. The second
  // gets a `save` tool as well.
  const pages = [page(), page({ symbols: '+' }), page({ mainID: 'uid', permission: { ...LOOK } })]
  for (const fa of pages) await setPermission(fa, 'pages/x/Edit')
  expect(pages.map((fa) => fa.permission)).toEqual([ALL, ALL, LOOK])
  expect(Object.keys(pages[1]!.tool)).toEqual(['save'])
  expect(staffQueries()).toBe(1)
})

// The three values stand for T_staff, T_Product and T_gone; the one for the pay is worked out
// below. With entries for T_staff and T_x, T_staff opens, T_Product is closed because no entry
// names it, and T_gone opens.
test.each([
  ['no position at all', undefined, [true, true, true]],
  ['a position without rights yet', '' as const, [true, true, true]],
  ['a position that may see nothing', [], [false, false, true]],
  [
    'a position with a single entry, which decides for all tables but the pay',
    [{ tbname: 'T_staff', permission: { ...LOOK, look: false } }],
    [false, false, true],
  ],
  [
    'each entry decides for its own table',
    [
      { tbname: 'T_staff', permission: LOOK },
      { tbname: 'T_x', permission: LOOK },
    ],
    [true, false, true],
  ],
  [
    'a position whose single entry names the pay, and decides for all tables',
    [{ tbname: 'T_salary', permission: LOOK }],
    [true, true, true],
  ],
])('tiles that a member may open: %s', (_, matrix, looks) => {
  // T_gone is left out here, so its tile has no route and no table to check, and it opens in every
  // case.
  da.pageRout = ['T_staff', 'T_Product', 'T_salary'].map((tbname) => ({
    route: `pages/${tbname}`,
    pageName: [],
    tbname,
  }))
  const tiles = ['T_staff', 'T_Product', 'T_gone', 'T_salary'].map((tbname) => ({
    cnName: '',
    src: '',
    url: `/pages/${tbname}/List?id=`,
  }))
  getLook(tiles, matrix, page())
  // positions see the pay only if they name it
  const namesPay = Array.isArray(matrix) && matrix.some(({ tbname }) => tbname === 'T_salary')
  expect(tiles.map((tile: any) => tile.look)).toEqual([...looks, namesPay])
})

test.each([
  ['stays in his own company if he closes the page before it has loaded', true, 'own'],
  ['reads it in the company that shares it', false, 'theirs'],
])('a user opens a shared record: he %s', async (_, closes, active) => {
  da.gid = 'own'
  const page = new Life()
  vi.mocked(rowsOf).mockImplementation(async () => {
    // The page ends while the query is still under way, so `loadShare` has to look at the page
    // again after the answer, before it changes the company.
    if (closes) page.end()
    return [{ gid: 'theirs', dataIds: ['r1'] }]
  })
  await loadShare('link', page)
  expect(da.gid).toBe(active)
})
