/*
 * Checks that a save goes to the company in which its page was opened, even when the app has moved
 * to another one. The page data carries one `gid` and `da` another, so the wrong source shows up
 * at once. Each case runs a real saving function or builds its filter, and `sent` then reads what
 * reached the replaced `call`.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { tableAt } from '#app/tables.ts'
import type { Doc } from '#model/request.ts'
import { call } from '#app/kit/cloud.ts'
import { da } from '#app/common/data/da.ts'
import { pageData } from '#app/common/page/page.ts'
import { recordFilter } from '#app/common/page/rights.ts'
import { setSave } from '#app/common/record/setSave.ts'
import { addAll, upOldData } from '#app/common/sheet/sheetRows.ts'

vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn() }))
vi.mock('#app/kit/cloud.ts', async (original) => ({
  ...(await original<object>()),
  call: vi.fn(async () => ({ messages: [] })),
}))
// Every save passes the check before sending, so that only the owner in the data decides the
// result.
vi.mock('#app/common/request/request.ts', async (original) => ({
  ...(await original<object>()),
  request: async () => true,
}))

const fa = Object.assign(pageData(tableAt('pages/tabbar/tabbar-5/group/production/outProduct')), { gid: 'begun here' })
const sheet = { fa } as any
/**
 * The second argument of the latest `call`, which is the request itself; read it only after the
 * save has finished.
 */
const sent = () => vi.mocked(call).mock.lastCall![1] as Doc

beforeEach(() => void Object.assign(da, { gid: 'active now' }))

// `recordFilter` answers at once and the others with a promise; the `await` in the test takes
// both.
test.each<[string, () => unknown]>([
  ['a deletion', () => setSave(fa, { _id: 'v' }, 'delete').then(() => sent().gid)],
  ['a change on a form', () => recordFilter(fa, 'v').gid],
  ['a changed row of a sheet', () => upOldData(sheet, 'v', {}).then(() => sent().matchObj.gid)],
  ['a new row of a sheet', () => addAll(sheet, [{ names: '春' }]).then(() => sent().contentObj[0].gid)],
])('%s goes to the company of its page, even if the user has switched since', async (_, companyOfSave) => {
  expect(await companyOfSave()).toBe('begun here')
})
