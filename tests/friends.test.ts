/*
 * Checks on a phone how a user finds, blocks, renames and follows contacts, and how unread
 * messages are counted. The tests share one office and one stored friend of the clerk, so what a
 * test changes stays for the tests below it. Before each test a new phone opens the message tab
 * and waits for that friend. Two tests hold back requests to the server, to bring about an order
 * of answers that a quick network would rarely give.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import type { Locator } from 'playwright-core'
import { nextFrames, holdRequests } from './browser.ts'
import type { Phone } from './browser.ts'
import { openToolsByLongPress } from './hands.ts'
import { useOffice } from './office.ts'

const office = useOffice({ signedIn: false })
let phone: Phone

beforeAll(async () => {
  const { boss, clerk } = office
  const friend = { nickname_fid: boss.user._id, nickname: '周师傅', state: 1, log: [], tpye: '个人' }
  await clerk.store('T_friend', friend)
})
beforeEach(async () => {
  phone = await office.clerk.phone()
  await phone.open('/pages/tabbar/tabbar-2/tabbar-2')
  // Waits for 师傅, which both 周师傅 and 木工周师傅 contain, because the renaming test leaves the longer
  // name behind for the tests after it.
  await phone.card('师傅').waitFor()
})

const press = (target: Locator) => openToolsByLongPress(phone.page, target)
const tools = () => phone.page.locator('.tool-drawer:visible button')

test('a stranger is found by his phone number', async () => {
  const boss = await office.boss.phone()
  await boss.open('/pages/tabbar/tabbar-2/ListAdd?ListAddId=ListAdd')
  await boss.card(office.clerk.user.nickname).waitFor()
  await boss.tap('搜索')
  const search = boss.shown().getByRole('searchbox')
  // A number that nobody has must first empty the list. Otherwise the clerk's card, which is
  // already on the page, could pass for the result of the next search.
  await search.fill('13000000099')
  await expect.poll(boss.titles).toEqual([])
  await search.fill('+86 130 0000 0002')
  await expect.poll(boss.titles).toEqual([office.clerk.user.nickname])
})

test('after a user has blocked a friend, the menu offers to unblock him, and not to block him again', async () => {
  await press(phone.card('周师傅'))
  await expect.poll(() => tools().allTextContents()).toContain('拉黑')
  await tools().getByText('拉黑', { exact: true }).tap()
  await phone.answer('是')
  await phone.says('操作完成')
  await press(phone.card('周师傅'))
  // Read once and without polling, since `press` returns only after the drawer has become visible.
  const offered = await tools().allTextContents()
  expect(offered).toEqual(expect.arrayContaining(['关注', '取消关注', '解黑', '删除好友', '投诉']))
  expect(offered).not.toContain('拉黑')
  // Lifts the block again, because the tests below use the same friend.
  await tools().getByText('解黑', { exact: true }).tap()
  await phone.answer('是')
})

test('a user gives a friend another name', async () => {
  await press(phone.card('周师傅'))
  await tools().getByText('修改备注', { exact: true }).tap()
  await phone.field('nickname').getByRole('textbox').fill('木工周师傅')
  await phone.tap('保存')
  await expect.poll(phone.route).toBe('pages/tabbar/tabbar-2/tabbar-2')
  await phone.card('木工周师傅').waitFor()
})

test('new messages are counted, also after a new start, until all are marked as read', async () => {
  const { boss, clerk } = office
  await boss.store('T_friend', { nickname_fid: clerk.user._id, nickname: '店员', state: 1, log: [] })
  const item = { hasBeenSentId: 'send-count', content: '到货了', contentType: 1, createTime: Date.now() }
  await boss.call('sendChat', { receiver: clerk.user._id, item })
  const count = phone.card('到货了').locator('.record-card-unread')
  const tabWithCount = phone.page.getByRole('tab', { name: '消息' })
  await expect.poll(() => count.textContent()).toBe('1')
  await expect.poll(() => tabWithCount.textContent()).toContain('1')
  await phone.page.reload()
  await expect.poll(() => count.textContent()).toBe('1')
  await phone.tap('全部已阅')
  await phone.answer('是')
  await expect.poll(() => count.count()).toBe(0)
  await expect.poll(() => tabWithCount.textContent()).not.toContain('1')
  await phone.page.reload()
  await phone.card('到货了').waitFor()
  // the phone first shows the list that it has stored
  await expect.poll(() => count.count()).toBe(0)
})

test('a user finds an organisation and follows it, though he opened the search before the list had loaded', async () => {
  // Matches the body of the request for friends by its projection, so that other requests to the
  // same address go through.
  const askingForFriends = /"projectObj":\{"nickname_fid":1\}/
  const release = await holdRequests(phone.page, '**/fn/ZSGC', askingForFriends)
  // each file of the app takes a second to load
  await phone.page.route('**/assets/**', async (route) => {
    await pause(1000)
    await route.continue()
  })
  await phone.tap('加朋友')
  await expect.poll(phone.title).toBe('陌生人列表')
  await phone.tap('搜索')
  await phone.tap('高级搜索')
  await phone.page.getByText('请稍后').waitFor()
  // Released only once 请稍后 is on the page: this proves that the user got to the search before the
  // list was there.
  release()
  await phone.page.getByText('组织', { exact: true }).first().tap()
  await phone.page
    .getByRole('button', { name: /搜索|确定|查询/ })
    .last()
    .tap()
  await phone.card('体验集团').tap()
  await phone.shown().getByRole('button', { name: /^确定/ }).tap()
  await phone.answer('确定')
  await expect.poll(phone.route).toBe('pages/tabbar/tabbar-2/tabbar-2')
  await phone.card('体验集团').waitFor()
})

test('a search by number ignores a late answer to an earlier search', async () => {
  await office.clerk.store('T_friend', {
    nickname_fid: 'old',
    nickname: '老客户',
    telphone: '0769-1',
    state: 1,
    log: [],
  })
  const release = await holdRequests(phone.page, '**/fn/ZSGC', /0769/)
  await phone.open('/pages/tabbar/tabbar-2/search/search')
  const box = phone.shown().getByPlaceholder('请输入手机号')
  // Starts listening before the text is typed. A request sent earlier than that would be missed,
  // and the wait would not end.
  const asked = phone.page.waitForRequest((request) => Boolean(request.postData()?.includes('0769')))
  await box.fill('0769')
  const late = (await asked).response()
  await box.fill('99999')
  // The later search has now shown its empty result, so the answer released next is certainly the
  // late one.
  await phone.shown().getByText('没有找到').waitFor()
  release()
  // Waits until the late answer has arrived in full and the page has drawn again. Without this the
  // count below could be 0 merely because the answer was still on its way.
  await (await late)!.finished()
  await nextFrames(phone.page)
  expect(await phone.shown().getByText('老客户').count()).toBe(0)
})
