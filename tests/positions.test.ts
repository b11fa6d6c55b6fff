/*
 * Gives the clerk positions with different rights and checks in the browser what he can then see
 * and do. A position is a record in T_position; its rights are either ticked by the owner in
 * makePosition or written directly with `rights`. `appoint` links the position to the clerk's
 * staff record, and his phone is opened after that, except where a test is about a change during
 * use. openWorkbench and openEachTile then walk through his tiles, while other tests open single
 * forms by their address.
 */
import { expect, test } from 'vitest'
import { tileTabs } from '#app/words/menus.ts'
import workbench from '#app/pages/tabbar/tabbar-3/data.ts'
import { rights } from '../scripts/demo/rights.ts'
import { holdRequests, type Phone } from './browser.ts'
import { gid, GROUP, useOffice } from './office.ts'

const office = useOffice()

/** The owner ticks the rights of a new position, and agrees that it also gets the right to the workbench. */
async function makePosition(jobName: string, ticks: Record<string, string>) {
  const { boss, mine } = office
  const { open, shown, tap, page, route } = mine
  // The new position has no rights, which is why the form below says 共 0 项.
  const _id = await boss.store('T_position', { jobName, permission: '' })
  await page.goto('/')
  await open(`${GROUP}/personnel/position/Edit?_id=${_id}&back=1`)
  await shown().getByText('共 0 项...').tap()
  const rows = shown().locator('.rights-rows li')
  await rows.first().waitFor()
  // The key 全部 stands for every row of the form, whose names are then read from the page.
  // Otherwise only the rows named in `ticks` are touched.
  const names = ticks.全部 ? await rows.locator('h2').allTextContents() : Object.keys(ticks)
  for (const name of names) {
    const row = rows.filter({ has: page.getByRole('heading', { name, exact: true }) })
    // A value such as 查看 添加 names two boxes of the same row.
    for (const right of (ticks.全部 ?? ticks[name]!).split(' ')) {
      const box = row.getByRole('checkbox', { name: right })
      // The test presses the space bar. The app ignores a tap if another row was just tapped in the same place.
      if ((await box.getAttribute('aria-checked')) !== 'true') await box.press(' ')
    }
  }
  await tap('确定')
  await page.getByRole('button', { name: '勾选', exact: true }).tap()
  await shown()
    .getByText(/共 [1-9]\d* 项/)
    .waitFor()
  await tap('保存')
  // The form closes after saving, so the position is ready to be given to someone when its id is
  // returned.
  await expect.poll(route).not.toContain('position/Edit')
  return _id
}

async function appoint(position_fid: string) {
  const { boss, clerk } = office
  // The staff record joins a user to this group, and it is this record, not the user's account,
  // that holds the position.
  const { _id } = (await boss.first('T_staff', { name_fid: clerk.user._id, gid }))!
  await boss.change('T_staff', _id, { position_fid })
}

/**
 * Added to positions that are written directly. In makePosition the owner agrees to this right in
 * a dialog instead. The key lists the rights, the value names what they apply to.
 */
const OPENS_WORKBENCH = { 'look edit': '财务' }

/**
 * Numbers the positions, 职位1, 职位2 and so on, so that no two made by appointFor have the same name.
 */
let positions = 0

/** The clerk gets a new position: he may see, add and edit records of these tables. */
async function appointFor(names: string) {
  const permission = rights({ 'look add edit': names, ...OPENS_WORKBENCH })
  await appoint(await office.boss.store('T_position', { jobName: `职位${++positions}`, permission }))
}

async function openEachTile({ page, shown, route }: Phone): Promise<string[]> {
  // A set, because a tile that stands on two tabs should count once.
  const found = new Set<string>()
  for (const tab of tileTabs) {
    await shown().getByRole('tab', { name: tab, exact: true }).tap()
    const panel = shown().getByRole('tabpanel', { name: tab, exact: true })
    // `all()` does not wait. Without this line a panel that is still loading would seem to have no
    // tiles.
    await panel.locator('.menu-tile, .van-empty').first().waitFor()
    for (const tile of await panel.locator('.menu-tile').all()) {
      // The name is read before the tap, while the workbench is still in front.
      const name = (await tile.locator('> span').textContent())!
      await tile.tap()
      await expect.poll(route, { message: name }).not.toContain('tabbar-3')
      // A changed route is not enough: the page must show records or say that there are none.
      await shown().locator('.record-card, .van-empty').first().waitFor()
      await page.goBack()
      await expect.poll(route).toContain('tabbar-3')
      found.add(name)
    }
  }
  return [...found].sort()
}

async function openWorkbench(): Promise<Phone> {
  const his = await office.clerk.phone()
  await his.page.goto('/')
  await his.page.getByRole('tab', { name: '工作台' }).tap()
  await his.shown().locator('.tile-grid').first().waitFor()
  return his
}

const keeps = '查看 添加 编辑'
/**
 * The names of all tiles, taken from the app's own table, so that a new tile is expected here
 * without a change to the test.
 */
const everything = workbench.drawerData.noapp.map(({ cnName }) => cnName)

// Each row gives the position's name, the rights to tick, and the tiles they lead to. Rights and
// tiles are not one to one: 收款 opens both 收入 and 应收汇总.
test.each<[string, Record<string, string>, string[]]>([
  ['仓管', { 商品名称: keeps, 商品入库: keeps, 商品出库: '查看' }, ['商品名称', '商品入库', '商品出库']],
  ['组长', { 记工: keeps, 考勤: '查看' }, ['工单', '未结计件', '考勤']],
  ['人事', { 员工: keeps, 职位: keeps, 部组: keeps }, ['员工信息', '职位', '部组设定']],
  ['工人', { 请假: '查看 添加' }, ['请假']],
  ['会计', { 全部: '查看' }, everything],
  ['出纳', { 收款: '查看 添加', 付款: '查看 添加' }, ['收入', '应收汇总', '支出', '应付汇总']],
])(
  '%s: the workbench shows a worker with this position exactly the tiles that his rights allow, and each of them opens',
  async (jobName, ticks, tiles) => {
    await appoint(await makePosition(jobName, ticks))
    const his = await openWorkbench()
    // Both sides are sorted in the same way, so only the set of tiles matters. `toSorted` leaves
    // the shared table as it is.
    expect(await openEachTile(his)).toEqual(tiles.toSorted())
    // Opening the tiles must not have brought up any message about missing rights.
    expect(await his.page.evaluate('allSaid()')).not.toContain('权限')
  },
)

// Each row gives the tile, the table with the open items, the table for the money, and the word
// for the transaction.
test.each([
  ['应收汇总', 'T_outProduct', 'T_inMoney', '收款'],
  ['应付汇总', 'T_inProduct', 'T_outMoney', '付款'],
])('a cashier who can only add receipts and payments settles open items from %s', async (tile, goods, money, done) => {
  const { boss } = office
  const supplier = `云朵${done}`
  // The code is cut from the table's name: T_inMoney gives inMon, T_outMoney gives outMo, so the
  // two customers differ.
  const supplier_fid = await boss.store('T_groupBook', { nickname: supplier, groupCode: money.slice(2, 7) })
  await boss.store(goods, { supplier, supplier_fid, names: '纸盒', amount: 80, dueAmount: 80, used: 0 })
  const permission = rights({ 'look add': '收款 付款', ...OPENS_WORKBENCH })
  await appoint(await boss.store('T_position', { jobName: `出纳${done}`, permission }))
  const { page, shown, card, says } = await openWorkbench()
  await shown().getByRole('tab', { name: '财务', exact: true }).tap()
  await shown().getByRole('button', { name: tile }).last().tap()
  // A press of 700 ms is a long press, which selects the card instead of opening it.
  await card(supplier).click({ delay: 700 })
  await shown().getByRole('button', { name: /^确定/ }).tap()
  await page.getByRole('button', { name: '确定标记' }).tap()
  await says(`${done}完成！`)
  expect(await boss.first(money, { supplier_fid, gid })).toMatchObject({ dueAmount: 80, uid: office.clerk.user._id })
})

test('a worker who edits positions picks a wage scheme without seeing its wages', async () => {
  const { boss } = office
  // The salary is an unusual number, so finding it on the page could not be chance.
  await boss.store('T_wage', { name: '计时', salary: 6543 })
  const _id = await boss.store('T_position', { jobName: '电工', permission: '' })
  await appointFor('职位')
  const { page, open, field, shown, card, tap } = await office.clerk.phone()
  await page.goto('/')
  await open(`${GROUP}/personnel/position/Edit?_id=${_id}&back=1`)
  await field('wage').locator('.field-pick').tap()
  // The list must have loaded first, as an empty page would show no wages either.
  await card('计时').waitFor()
  expect(await shown().textContent()).not.toMatch(/6543|固薪/)
  await card('计时').tap()
  await tap('保存')
  await expect.poll(() => boss.first('T_position', { _id, gid })).toMatchObject({ wage: '计时' })
})

test('a worker who pays suppliers sees their bank accounts', async () => {
  const payAccount = [{ usName: '松针纸业', payName: '示例银行', account: '62000077' }]
  const _id = await office.boss.store('T_groupBook', { nickname: '松针纸业', groupCode: 'SZZY0', payAccount })
  await appointFor('付款')
  const { page, open, field } = await office.clerk.phone()
  await page.goto('/')
  await open(`${GROUP}/groupBook/Edit?_id=${_id}&back=1`)
  // Reads the values of the boxes, since text inside an input is not part of the page's text.
  const values = () =>
    field('payAccount')
      .locator('input, textarea')
      .evaluateAll((fields) => fields.map((one) => (one as HTMLInputElement).value))
  await expect.poll(values).toContain('62000077')
})

test('a user who gets another position sees its tiles when he returns to the workbench or to the app', async () => {
  await appointFor('请假')
  const { page, shown } = await openWorkbench()
  const tab = (name: string) => page.getByRole('tab', { name, exact: true })
  // The position changes while the workbench is open. Leaving the tab and coming back must be
  // enough to load the new rights.
  await appointFor('商品入库')
  await tab('VZ').tap()
  await tab('工作台').tap()
  await tab('商品').tap()
  await shown().locator('.menu-tile', { hasText: '商品入库' }).waitFor()
  await appointFor('记工')
  // The page gets the event that a browser sends when the user returns to the app, although it was
  // never really hidden.
  await page.evaluate(`document.dispatchEvent(new Event('visibilitychange'))`)
  // The old tile has to go as well; a workbench that only adds tiles would fail here.
  await shown().locator('.menu-tile', { hasText: '商品入库' }).waitFor({ state: 'detached' })
  await tab('生产').tap()
  await shown().locator('.menu-tile', { hasText: '工单' }).waitFor()
})

test('a user who looks at his own requests for leave finds the way to those of all staff', async () => {
  const { boss, mine } = office
  const { page, shown, card, title } = mine
  // The request carries other people's ids, so it can serve as proof that the second list is that
  // of all staff.
  await boss.store('T_holiday', { supplier: '韩梅', supplier_fid: 'one', cause: '搬家', uid: 'other' })
  await page.goto('/')
  await page.getByRole('tab', { name: '工作台' }).tap()
  await shown().getByRole('tab', { name: '人事', exact: true }).tap()
  await shown().getByRole('button', { name: '请假' }).tap()
  await expect.poll(title).toBe('我的请假记录')
  await shown().getByText('所有人的在“人事管理”中').tap()
  await expect.poll(title).toBe('请假记录')
  await card('搬家').waitFor()
})

test('the app warns an owner who gives a worker a position without any rights, but not again when that worker leaves', async () => {
  const { boss, clerk, mine } = office
  const { page, open, field, card, tap, route, says } = mine
  await boss.store('T_position', { jobName: '学徒', permission: '' })
  const { _id } = (await boss.first('T_staff', { name_fid: clerk.user._id, gid }))!
  await page.goto('/')
  await open(`${GROUP}/personnel/staff/Edit?_id=${_id}&back=1`)
  await field('position').locator('.field-pick').tap()
  await card('学徒').tap()
  await tap('保存')
  await says('职位“学徒”还没有配置权限')
  await page.getByRole('button', { name: '知道了' }).tap()
  await expect.poll(route).not.toContain('staff/Edit')
  expect(await boss.first('T_staff', { _id, gid })).toMatchObject({ position: '学徒' })

  // The record still has the position without rights. Here only the state changes, and the form
  // must close without 知道了 being tapped.
  await open(`${GROUP}/personnel/staff/Edit?_id=${_id}&back=1`)
  await field('state').getByText('离司').tap()
  await tap('保存')
  await expect.poll(route).not.toContain('staff/Edit')
  // Undoes the leaving, so that the tests below can appoint the clerk again.
  await boss.change('T_staff', _id, { state: '1' })
})

// Each row gives a word for the title, the button that needs the right, and a function for the
// address. The function for adding ignores the id it gets.
test.each([
  ['add', '去添加', () => `List?id=${gid}`],
  ['change', '保存', (_id: string) => `Edit?_id=${_id}`],
])('a worker can %s records, even if the app needs five tries to load his rights', async (_, offered, address) => {
  const _id = await office.boss.store('T_Product', { name: '礼盒', unit: '个' })
  await appointFor('商品名称')
  const { page, open, button } = await office.clerk.phone()
  let asked = 0
  await page.route('**/fn/ZSGC', (route) => {
    const isForRights = /"tbname":"T_staff".*T_position/.test(route.request().postData()!)
    // `&&` counts only requests for the rights. Numbers 1 to 4 are cut off, and number 5 goes
    // through like any other request.
    return isForRights && ++asked <= 4 ? route.abort() : route.fallback()
  })
  await open(`${GROUP}/production/product/${address(_id)}&back=1`)
  await button(offered).waitFor()
  // Shows that the button came by way of the fifth try, and not without any rights having been
  // asked for.
  expect(asked).toBeGreaterThan(4)
})

// The address ends in the name of a parameter, and the test adds its value: List?id becomes
// List?id= and the group's id.
test.each([
  ['mark its debts as paid', 'finance/inMoney/ListNoEnd?NoEndId', '确定'],
  ['delete it', 'groupBook/List?id', '删除选中'],
])('a worker can tick a customer before his rights have loaded, and %s afterwards', async (_, address, tool) => {
  const { boss, clerk } = office
  await appointFor('收款 集团联系人')
  const supplier = `青柠${tool}`
  const supplier_fid = await boss.store('T_groupBook', { nickname: supplier, groupCode: 'QN' })
  await boss.store('T_outProduct', { supplier, supplier_fid, names: '纸盒', amount: 80, dueAmount: 80, used: 0 })
  const { page, open, card, shown, tap } = await clerk.phone()
  // Held before the page opens, so that the clerk's rights are still unknown when he ticks the
  // card.
  const release = await holdRequests(page, '**/fn/ZSGC', /"tbname":"T_staff".*T_position/)
  await open(`${GROUP}/${address}=${gid}&back=1`)
  await card(supplier).click({ delay: 700 })
  // The tick has to appear without the rights. Only then are they let through, and the tool must
  // be offered for a card chosen earlier.
  await shown().getByRole('checkbox', { checked: true }).waitFor()
  release()
  await tap('操作')
  await page.locator('.tool-drawer').getByText(tool, { exact: true }).waitFor()
})
