/*
 * Plays through how a user's place in a company decides what the app shows him and lets him do.
 * The forms for positions and staff are filled on `office.mine`, the worker acts on a phone of his
 * own, and `boss` and `clerk` also read and write records directly, to prepare a scene or to check
 * what the server holds. The title of the workbench tells which company the app has chosen. Within
 * a test each step builds on the one before, so their order matters.
 */
import { expect, test } from 'vitest'
import type { Doc } from '#model/request.ts'
import { holdRequests } from './browser.ts'
import type { Phone } from './browser.ts'
import { pullAndRead, swipeAndTap } from './hands.ts'
import { gid as trial, GROUP, useOffice } from './office.ts'

const office = useOffice()
const FIRM = '青木工坊'

/**
 * Each key of `rights` is the title of a table, and its list names the rights to tap in that row.
 * Nothing is stored here: the caller still has to save the form of the position.
 */
async function giveRights({ shown, tap }: Phone, rights: Record<string, string[]>) {
  await shown().getByText('共 0 项...').tap()
  for (const [table, names] of Object.entries(rights)) {
    // The exact match keeps a short title such as 生产 from also finding rows whose longer titles
    // contain it.
    const row = shown()
      .locator('.rights-rows li')
      .filter({ has: office.mine.page.getByText(table, { exact: true }) })
    for (const name of names) await row.getByText(name, { exact: true }).tap()
  }
  await tap('确定')
}

/**
 * Takes the id of the staff record, not that of the user.
 */
async function setState(id: string, state: string) {
  const { open, field } = office.mine
  await open(`${GROUP}/personnel/staff/Edit?_id=${id}&back=1`)
  await field('state').getByText(state, { exact: true }).tap()
  await office.mine.save()
}

const workbench = async (his: Phone) => {
  await his.page.goto('/')
  await his.page.getByRole('tab', { name: '工作台' }).tap()
}

test('a new worker enters a delivery on his first day, no longer sees the firm once he is dismissed, and sees it again once he is rehired', async () => {
  const { boss, clerk, mine } = office
  const { page, open, shown, field, card, tap, input } = mine
  // `gid` is the new firm here. The company that `office.ts` exports under this name is imported
  // as `trial`, so the two can't be confused.
  const gid = await boss.foundCompany(FIRM)
  await boss.store('T_Product', { gid, name: '樟木盒', unit: '个', unitPrice: 30, isStatistics: '1', existCount: 9 })
  await boss.store('T_groupBook', { gid, nickname: '云朵烘焙', groupCode: 'YDHB0' })

  await page.goto('/')
  await open(`${GROUP}/personnel/position/List?id=${gid}&back=1`)
  await card('员工').first().tap()
  await giveRights(mine, { 商品名称: ['查看'], 商品出库: ['查看', '添加'], 生产: ['查看', '编辑'] })
  await mine.save()

  await open(`${GROUP}/personnel/staff/Edit?id=${gid}&back=1`)
  await tap('选择名称')
  await tap('搜索')
  await shown().getByRole('searchbox').fill(clerk.user.username)
  // A tap before the search has narrowed the list to one card could bind some other user.
  await expect.poll(() => shown().locator('.record-card').count()).toBe(1)
  await shown().locator('.record-card').tap()
  await page.getByText('已绑定').waitFor()
  await mine.dialog().getByRole('button').tap()
  await input('jobNum').fill('1001')
  await field('position').locator('.field-pick').tap()
  await card('员工').first().tap()
  await mine.save()
  await expect.poll(() => boss.first('T_staff', { gid, name_fid: clerk.user._id })).toMatchObject({ state: '1' })

  const his = await clerk.phone()
  await workbench(his)
  await expect.poll(his.title).toBe(FIRM)
  await his.page.getByRole('tab', { name: 'VZ' }).tap()
  // the worker sees the sums of the tables that he may look at, and no others
  const sums = async () => (await his.shown().locator('.report-tiles > *').allTextContents()).map((sum) => sum.trim())
  await expect.poll(sums).toEqual([expect.stringMatching(/^销售额:\s*0$/), expect.stringMatching(/^未收:\s*0$/)])
  // the boss gives the worker one more right: it counts as soon as the worker pulls the page down
  const { position_fid } = (await boss.first('T_staff', { gid, name_fid: clerk.user._id }))!
  const job = (await boss.first('T_position', { _id: position_fid, gid }))!
  const receipts = { tbname: 'T_inMoney', permission: { look: true } }
  // The change sends the whole list of rights, so the old ones have to go along. An entry that
  // T_inMoney already had is dropped, which leaves one for that table.
  const permission = [receipts, ...job.permission.filter(({ tbname }: Doc) => tbname !== receipts.tbname)]
  await boss.ask({
    tbname: 'T_position',
    M_action: 'XiuGai',
    matchObj: { _id: job._id, gid },
    contentObj: { permission },
  })
  // There were two sums before, and the new right adds a third. Each try pulls the page down
  // again, so the tries are a second apart.
  await expect.poll(pullAndRead(his.page, sums), { interval: 1000 }).toHaveLength(3)

  await his.page.getByRole('tab', { name: '工作台' }).tap()
  await his.page.getByRole('tab', { name: '商品', exact: true }).tap()
  await his.shown().getByRole('button', { name: '商品出库' }).tap()
  await his.tap('去添加')
  await his.tap('选择客户')
  await his.card('云朵烘焙').tap()
  await his.tap('增加明细')
  await his.card('樟木盒').locator('.van-stepper__plus').tap()
  await his.tap('确定')
  await his.save()
  // One tap on the plus takes one box at 30, so 1 × 30 is due.
  await expect.poll(() => boss.first('T_outProduct', { gid })).toMatchObject({ dueAmount: 30, uid: clerk.user._id })

  const { _id } = (await boss.first('T_staff', { gid, name_fid: clerk.user._id }))!
  await setState(_id, '离司')
  await workbench(his)
  await expect.poll(his.title).toBe('体验集团')
  // The boss has found this delivery with the worker's `uid` on it, so the empty answer comes from
  // his dismissal.
  expect(await clerk.find('T_outProduct', { gid })).toEqual([])

  await setState(_id, '在职')
  await workbench(his)
  await expect.poll(his.title).toBe(FIRM)
  expect(mine.errors).toEqual([])
})

test('a user with three companies can’t add another, can delete one that he has founded, and can’t change one that employs him', async () => {
  const { clerk } = office
  const id = await clerk.foundCompany('竹月书屋')
  await clerk.foundCompany('松风茶舍')
  const his = await clerk.phone()
  const { page, open, tap, card, button, title, input } = his
  const name = () => input('groupname').inputValue()
  await page.goto('/')
  await open(`${GROUP}/structure/List?id=${id}&back=1`)
  await card('董事会').first().waitFor()

  await open(`${GROUP}/Edit?_id=${trial}&back=1`)
  await expect.poll(name).toBe('体验集团')
  // The form of his own company proves that 保存 appears where he may make changes. Back on the
  // other form, the name shows that it is filled before the missing button is counted.
  await open(`${GROUP}/Edit?_id=${id}&back=1`)
  await button('保存').waitFor()
  await page.goBack()
  await expect.poll(name).toBe('体验集团')
  expect(await button('保存').count()).toBe(0)

  await workbench(his)
  await expect.poll(title).toBe('竹月书屋')
  // The count stays unanswered until `answerCount()` runs, so the refusal has to appear while the
  // app is still waiting for it.
  const answerCount = await holdRequests(page, '**/fn/ZSGC', /ChaXunCount/)
  await tap('切换')
  await card('松风茶舍').waitFor()
  await tap('创建组织')
  await his.says('记录量超限，不能再添加！')
  answerCount()

  await open(`${GROUP}/List?id=${clerk.user._id}&back=1`)
  const row = his.shown().locator('.record-row', { hasText: '竹月书屋' })
  await swipeAndTap(page, row, '删除')
  await page.getByRole('button', { name: '确定' }).tap()
  await his.says('项删除成功!')
  await tap('主页')
  await page.getByRole('tab', { name: '工作台' }).tap()
  // Which of the remaining companies comes next is left open. It just can't be the deleted one.
  await expect.poll(title).toMatch(/松风茶舍|体验集团|青木工坊/)
})
