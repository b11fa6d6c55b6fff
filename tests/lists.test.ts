/*
 * Drives the app's list pages in a browser as a user would: searching, filtering, swiping,
 * scrolling, pulling down, picking goods and losing the network. The tests take page helpers from
 * office.mine, and several first store their records through office.boss. Since the lists load and
 * filter with a delay, most checks poll until the expected state appears. Where nothing may
 * happen, the test first moves the page's clock past the delay.
 */
import { existsSync } from 'node:fs'
import type { Request } from 'playwright-core'
import { expect, test } from 'vitest'
import { places } from '#app/tables.ts'
import { holdRequests, nextFrames } from './browser.ts'
import { drag, pullAndRead, swipeAndTap } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'

const office = useOffice()

test('a user searches, filters and opens departments, and deletes one by a swipe', async () => {
  const { page, errors, open, shown, titles, title, tap } = office.mine
  await open(`${GROUP}/structure/List?id=x&back=1`)
  await expect.poll(titles).toEqual(['董事会', '总经办', '业务部', '财务部', '人事部'])

  await tap('搜索')
  await shown().getByRole('searchbox').fill('务')
  await expect.poll(titles).toEqual(['业务部', '财务部'])
  await tap('高级搜索')
  const form = page.locator('.advanced-search')
  const isFiltered = () => shown().getByText('已筛选').count()
  await form.getByRole('textbox').first().waitFor()
  await form.locator('.van-popup__close-icon').click()
  await form.waitFor({ state: 'hidden' })
  // Closing the untouched form must leave the search result as it was and set no filter. The
  // titles are read once the form is hidden, since a poll could not show that nothing changed.
  expect([await titles(), await isFiltered()]).toEqual([['业务部', '财务部'], 0])
  await tap('高级搜索')
  const name = form.locator('.type-search-row', { hasText: '部组名称' }).getByRole('textbox')
  await name.fill('财')
  await expect.poll(titles).toEqual(['财务部'])
  expect(await isFiltered()).toBe(1)
  await name.press('Enter')
  await form.waitFor({ state: 'hidden' })
  await shown().getByText('财务部').click()
  await expect.poll(title).toBe('部组详情')
  await page.goBack()
  // The filter survives the visit to the detail page.
  await expect.poll(titles).toEqual(['财务部'])
  // a search replaces the filter on the same field
  await shown().getByRole('searchbox').fill('业')
  await expect.poll(titles).toEqual(['业务部'])
  await tap('取消')
  // Ending the search drops the search text and the filter together, so all five departments
  // return.
  await expect.poll(titles).toHaveLength(5)
  expect(await isFiltered()).toBe(0)

  const row = shown().locator('.record-row', { hasText: '财务部' })
  await swipeAndTap(page, row, '删除')
  await page.getByRole('button', { name: '确定' }).click()
  await expect.poll(titles).toEqual(['董事会', '总经办', '业务部', '人事部'])
  // After a reload the rows come from the server again, which shows that the deletion was stored
  // and not just hidden.
  await page.reload()
  await expect.poll(titles).toEqual(['董事会', '总经办', '业务部', '人事部'])
  expect(errors).toEqual([])
})

/** Lists whose cards show a number: their filter form has a range for it. */
const withSums = places.filter(({ route, data: { tb_options } }) => {
  // Stays undefined for a place without tb_options, which the optional calls below turn into a
  // place that is left out.
  const numbers = tb_options?.columns.filter(({ type }) => type === 'number').map(({ id }) => id)
  const isOnCards = tb_options?.listMode?.some(({ colname }) => numbers?.includes(colname))
  // The path is relative, so the tests must be started in the directory that contains app.
  return isOnCards && !route.endsWith('/detail') && existsSync(`app/${route}/List.ts`)
})

test('every list with sums stays unfiltered when the user only opens and closes its filter form', async () => {
  const { page, open, shown, route, tap } = office.mine
  // Without this check an empty selection would skip the loop and the test would pass without
  // testing a list.
  expect(withSums.length).toBeGreaterThan(10)
  // runFor below needs the installed clock, which has to be there before the pages set their
  // timers.
  await page.clock.install()
  for (const { route: directory } of withSums) {
    await open(`/${directory}/List?id=${gid}&back=1`)
    await expect.poll(route).toBe(`${directory}/List`)
    // Waits until the list has loaded, with or without records.
    await shown().locator('.more-button, .van-empty').first().waitFor()
    await tap('搜索')
    await tap('高级搜索')
    const form = page.locator('.advanced-search:visible')
    await form.locator('.field-range').first().waitFor()
    await form.locator('.van-popup__close-icon').tap()
  }
  // the form filters when the user has stopped typing
  await page.clock.runFor(1000)
  await nextFrames(page)
  // Searches the whole page and not just the shown list, so that lists visited earlier count too
  // if they are still in the document.
  expect(await page.getByText('已筛选').count()).toBe(0)
})

test('a user who types a filter and ends the search at once sees the whole list', async () => {
  const { page, open, tap } = office.mine
  await page.clock.install()
  await open(`${GROUP}/structure/List?id=${gid}&back=1`)
  await tap('搜索')
  await tap('高级搜索')
  await page.locator('.advanced-search').getByRole('textbox').first().fill('财')
  // faster than the form, which filters when the user has stopped typing
  await page.evaluate(() => {
    for (const button of ['.advanced-search .van-popup__close-icon', '.search-box > button:last-child'])
      document.querySelector<HTMLElement>(button)!.click()
  })
  // Gives a filter that is still pending the time to fire, which would make the mark appear.
  await page.clock.runFor(1000)
  await nextFrames(page)
  expect(await page.getByText('已筛选').count()).toBe(0)
})

test('a long list loads more when it is scrolled, and reloads when it is pulled down', async () => {
  const { page, open, shown, titles } = office.mine
  const { store } = office.boss
  const names = Array.from({ length: 23 }, (_, n) => `收件人${n + 1}`)
  // Each date is one less than the one before, so with the newest first the list has the order of
  // names.
  for (const [n, recipient] of names.entries()) await store('T_address', { recipient, register_date: 1e12 - n })
  await open('/pages/tabbar/tabbar-5/address/List?id=x&back=1')
  await expect.poll(titles).toEqual(names.slice(0, 10))
  // Pages have 10 rows: the first scroll gives 20, the second the remaining 3.
  for (const count of [20, 23]) {
    await shown().locator('.more-button').scrollIntoViewIfNeeded()
    await expect.poll(titles).toEqual(names.slice(0, count))
  }
  await expect.poll(() => shown().getByText('没有更多数据了').count()).toBe(1)

  await store('T_address', { recipient: '新来的', register_date: 2e12 })
  await shown().locator('.record-card').first().scrollIntoViewIfNeeded()
  await shown()
    .locator('.page-scroll')
    .evaluate((scroll) => scroll.scrollTo(0, 0))
  // The pull is repeated until the new record shows. The list keeps its length of 23 rows, so the
  // new one pushes out the last recipient.
  await expect.poll(pullAndRead(page, titles), { interval: 1000 }).toEqual(['新来的', ...names.slice(0, 22)])
})

test('a user who touches a list while it reloads does not start the reload again', async () => {
  const { page, open, shown } = office.mine
  await open('/pages/tabbar/tabbar-5/address/List?id=x&back=1')
  await shown().locator('.record-card, .van-empty').first().waitFor()
  let requests = 0
  // A request without a body counts as 0.
  const count = (request: Request) => void (requests += Number(/T_address/.test(request.postData() ?? '')))
  page.on('request', count)
  // The reload cannot finish until sendRequests is called, which keeps the list in its loading
  // state during the drags.
  const sendRequests = await holdRequests(page, '**/fn/ZSGC', /T_address/)
  const spinner = shown().locator('.page-pull .van-loading')
  await expect
    .poll(
      pullAndRead(page, () => spinner.count()),
      { interval: 1000 },
    )
    .toBe(1)
  // Drags up, down and up again from the same point. The one downwards would start a reload if
  // none were running.
  for (const to of [300, 500, 300]) await drag(page, [200, 400], [200, to])
  expect(requests).toBe(1)
  sendRequests()
  await spinner.waitFor({ state: 'hidden' })
  page.off('request', count)
})

test('the sums of a very long list have a plus, since they cover only its first records', async () => {
  const { open, shown } = office.mine
  // All 1100 loans would make 2200, but the page sums the first 1000 and shows 2000 with a plus.
  const loans = Array.from({ length: 1100 }, () => ({ gid, type: '预支工资', amount: 2 }))
  await office.boss.ask({ tbname: 'T_lendMoney', M_action: 'TianJia', contentObj: loans })
  await open(`${GROUP}/finance/lendMoney/List?id=${gid}&back=1`)
  await expect.poll(() => shown().locator('.list-sums').textContent()).toBe('共1000条+总额:2000元+')
})

test('a user picks goods with their quantities, and no more than are in stock', async () => {
  const { page, open, tap, card } = office.mine
  const { store } = office.boss
  const countedGoods = { unit: '个', unitPrice: 2, isStatistics: '1' }
  await store('T_groupBook', { nickname: '小山茶铺', groupCode: 'XSCP0' })
  await store('T_Product', { ...countedGoods, name: '纸盒', existCount: 3 })
  await store('T_Product', { ...countedGoods, name: '卖完的', existCount: 0 })
  await open(`${GROUP}/production/outProduct/Edit?id=x&back=1`)
  await tap('选择客户')
  await card('小山茶铺').click()
  await tap('增加明细')
  // Four clicks on a stock of 3: the last one must bring up the message. The first click waits
  // until the button is ready, the forced ones skip Playwright's checks, which could block on a
  // button at its limit.
  for (const force of [false, true, true, true]) await card('纸盒').locator('.van-stepper__plus').click({ force })
  await expect.poll(() => page.getByText('存量不足,存量： 3个').count()).toBe(1)
  expect(await card('卖完的').locator('.van-stepper__plus').getAttribute('class')).toContain('disabled')
  const box = card('纸盒').locator('.quantity-box .van-field input')
  // 2 is within the stock and 25 is not, so the field must fall back to 3.
  for (const typed of ['2', '25']) await box.fill(typed)
  await expect.poll(() => box.inputValue()).toBe('3')
  await tap('确定')
  await card('数量：3').waitFor()

  // a purchase may have goods that are sold out
  await open(`${GROUP}/production/inProduct/Edit?id=x&back=1`)
  await tap('选择供应商')
  await card('小山茶铺').click()
  await tap('增加明细')
  await card('卖完的').locator('.quantity-box .van-field input').fill('25')
  await tap('确定')
  await card('数量：25').waitFor()
})

test('a list that failed without a network loads by itself as soon as there is one', async () => {
  const { page, open, titles, shown } = office.mine
  // The app is loaded before its requests are cut off, so only the list fails and not the start.
  await open('/pages/tabbar/tabbar-3/tabbar-3')
  await shown().locator('.tile-grid button').first().waitFor()
  await page.route('**/fn/ZSGC', (route) => route.abort())
  await open(`${GROUP}/structure/List?id=x&back=1`)
  await shown().getByRole('button', { name: '重试' }).waitFor()
  await page.unroute('**/fn/ZSGC')
  // Nobody taps the retry button, so rows can only come from the list's own new attempt.
  await expect.poll(titles).not.toEqual([])
})
