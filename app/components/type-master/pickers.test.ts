/*
 * Runs the pickers on a hand-made form whose $href always answers false, and checks what they
 * leave in the record and in `da`. The request module is mocked, so each test that needs rows
 * decides what rowsOf answers or whether it fails. goToSelect asks for the taken accounts before
 * it opens the list, and its tests look at the state between these two steps.
 */
import { expect, test, vi } from 'vitest'
import { shallowReactive } from 'vue'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { emit } from '#app/kit/bus.ts'
import { Life } from '#app/kit/life.ts'
import { pickers } from './pickers.ts'

vi.mock('#app/common/request/request.ts', () => ({ rowsOf: vi.fn(), zuvData: vi.fn() }))

const formWith = (column: object, record: object): any => {
  const pages = shallowReactive(['form'])
  return {
    fa: { mainID: 'gid', optionid: 'ours', tb_options: { columns: [column] } },
    myCol: record,
    $life: new Life(),
    $page: { isFront: () => pages.at(-1) === 'form', leave: async (go: () => unknown) => void go() },
    // The false ends the wait in answerFromPage. `pages` never changes, so the watcher of isFront
    // would not end it, and an awaited goToSelect would hang.
    $href: async () => false,
  }
}
const aMoment = () => new Promise((resolve) => setTimeout(resolve))

test('if the page for adding a customer fails to open, saving the delivery does not change its customer', async () => {
  const record = { supplier: '白鹭茶行', supplier_fid: 'customer' }
  void pickers.goToURL!(formWith({ id: 'supplier', goToURL: '/customer/Edit?id=' }, record), 0)
  await aMoment()
  emit('listEvent', [-1, 'listEvent', { _id: 'delivery', supplier: '白鹭茶行' }, 'supplier'])
  await aMoment()
  expect(record.supplier_fid).toBe('customer')
})

test('a user can’t pick the same account for two customers', async () => {
  // one answer of the server has 500 customers, and here the first 500 have no account
  const customers = Array.from({ length: 501 }, (_, at) => ({ nickname_fid: at === 500 ? 'account' : '' }))
  vi.mocked(rowsOf).mockImplementation(async ({ matchObj }) => {
    // findTakenAccounts excludes '' and null in its query. Without that, the cut at 500 would drop
    // the 501st customer, and 'account' would be missing.
    const left: unknown[] = (matchObj as any).nickname_fid?.$nin ?? []
    return customers.filter((one) => !left.includes(one.nickname_fid)).slice(0, 500)
  })
  await pickers.goToSelect!(formWith({ id: 'nickname', gotoURL: '/user/', selTbname: 'uni-id-users' }, {}), 0)
  expect(da.ninIdArr).toEqual(['account'])
})

test('if the app can’t learn which accounts are taken, the user can’t pick any', async () => {
  // The failure must not count as an empty list of taken accounts, because an empty list lets the
  // page open.
  vi.mocked(rowsOf).mockRejectedValueOnce(false)
  const form = formWith({ id: 'name', gotoURL: '/user/', selTbname: 'uni-id-users' }, {})
  const openPage = vi.spyOn(form, '$href')
  await pickers.goToSelect!(form, 0)
  expect(openPage).not.toHaveBeenCalled()
})
