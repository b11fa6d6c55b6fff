/*
 * Plays through the forms in which a user picks goods, customers and suggested words.
 * `office.boss` stores records and changes them while the form is open, `office.mine` does the
 * tapping, and the results are read from the screen or from the stored records. To test a bad
 * moment, holdRequests keeps one answer back, the user does something else, and the answer is
 * released afterwards. Several tests end by checking that the page has reported no errors.
 */
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { nextFrames, holdRequests } from './browser.ts'
import { gid, GROUP, useOffice } from './office.ts'

const office = useOffice()

test('a user who types a wide ２ in front of the 0 in a number box gets 2 pieces, and can take at most what is in stock now', async () => {
  const { page, errors, open, tap, card, shown, input } = office.mine
  const { change, store } = office.boss
  await store('T_groupBook', { nickname: '小山茶铺', groupCode: 'XSCP0' })
  const goods = { unit: '个', unitPrice: 2, isStatistics: '1' }
  const soldOut = await store('T_Product', { ...goods, name: '胶带', existCount: 0 })
  const envelopes = await store('T_Product', { ...goods, name: '信封', existCount: 3 })
  // Changes the stored stock behind the form's back, as another user's delivery would.
  const setStock = (_id: string, existCount: number) => change('T_Product', _id, { existCount })
  // The clock is replaced before the form opens, so that `runFor` can move the timers which the
  // form starts.
  await page.clock.install()
  await open(`${GROUP}/production/outProduct/Edit?id=x&back=1`)
  await tap('选择客户')
  await card('小山茶铺').click()
  await tap('增加明细')
  const box = card('信封').getByRole('textbox', { name: '信封 数量' })
  // this tap sets the cursor to the left of the 0
  await box.tap({ position: { x: 3, y: 12 } })
  // insertText enters the character without key presses, as a phone keyboard does. The box then
  // holds ２0, which must count as 2 and not as 20.
  await page.keyboard.insertText('２')
  await shown().getByText('1种 共2', { exact: true }).waitFor()
  // The list on the screen still knows a stock of 0. The app has to ask for the present one when
  // the user adds a piece.
  await setStock(soldOut, 1)
  // All data calls go to the same address; the pattern picks out the request for the stock by its
  // body.
  const release = await holdRequests(page, '**/fn/ZSGC', /"projectObj":{"existCount":1}/)
  const tape = card('胶带')
  const count = () => tape.getByRole('textbox').inputValue()
  // a slow tap adds a piece, as a quick one does
  await tape.getByRole('button', { name: '增加' }).click({ force: true, delay: 550 })
  await expect.poll(count).toBe('1')
  // the next tap counts although the new stock has just changed the card
  await tape.getByRole('button', { name: '减少' }).hover()
  release()
  await tape.getByText('存量:1').waitFor()
  await page.mouse.down()
  await page.mouse.up()
  // The count was 1, and the press takes one away.
  await expect.poll(count).toBe('0')
  // 8 is more than the 3 in stock when the list was loaded, but within the present 9. It is
  // accepted only if the app looks up the stock again.
  await setStock(envelopes, 9)
  await box.fill('8')
  await tap('确定')
  await card('数量：8').click()

  await setStock(envelopes, 100)
  // The same again in the detail form: 15 exceeds the 9 of before and fits the new 100. The wide
  // digits must end up as plain ones.
  await input('quantity').fill('１５')
  await page.clock.runFor(1000)
  await input('remark').tap()
  // 3 s after a quantity the app closes the phone's keyboard, but not while the user types in the next field
  await page.clock.runFor(4000)
  await page.keyboard.insertText('周五送到')
  await expect.poll(() => shown().textContent()).toContain('存量:100')
  expect([await input('quantity').inputValue(), await input('remark').inputValue()]).toEqual(['15', '周五送到'])
  expect(errors).toEqual([])
})

test('a user enters a delivery of everyday goods by eleven taps, and types only quantities', async () => {
  const { page, errors, open, card, shown, button } = office.mine
  const { store, first, find } = office.boss
  const supplier = '谷雨花店'
  await store('T_groupBook', { nickname: supplier, groupCode: 'GYHD0' })
  const daily = ['花盒', '缎带', '卡片']
  // the goods that were delivered last come first
  const moved = (moved_time: number) => ({ unit: '个', unitPrice: 2, moved_time })
  // The times fall by one from name to name, so the three come in the order of `daily`. A
  // register_date of 1 makes them the oldest, so only their last delivery can bring them to the
  // top.
  for (const [at, name] of daily.entries()) await store('T_Product', { name, register_date: 1, ...moved(2e12 - at) })
  // These goods have no time of a last delivery, and must not push the three daily ones out of
  // sight.
  for (let at = 0; at < 12; at++) await store('T_Product', { name: `新品${at}` })

  let taps = 0
  // Counts a tap only once it has succeeded. Typing goes past this function and is not counted.
  const tap = async (target: Locator) => {
    await target.tap()
    taps++
  }
  await open('/pages/tabbar/tabbar-3/tabbar-3')
  await tap(shown().getByText('商品', { exact: true }).first())
  await tap(shown().getByText('商品出库', { exact: true }))
  await tap(button('去添加'))
  await tap(button('选择客户'))
  await tap(card(supplier))
  await tap(button('增加明细'))
  for (const name of daily.slice(0, 2)) {
    await tap(card(name).getByRole('textbox'))
    await page.keyboard.insertText('5')
  }
  // this tap hits the card, beside its number box
  await tap(card('卡片').getByRole('heading'))
  // The button's name is itself a check: 5 + 5 + 1 pieces make 11, of 3 kinds.
  await tap(button('确定 3种 共11'))
  await card('数量：1').first().waitFor()
  await tap(button('保存'))
  await expect.poll(() => first('T_outProduct', { gid, supplier })).toBeTruthy()
  // The lines of a delivery carry the id of its head record as `sid`.
  const { _id: sid } = (await first('T_outProduct', { gid, supplier }))!
  const lines = await find('T_outDetail', { gid, sid })
  // The eleven are five up to the customer, one for the goods list, three on the goods, then 确定
  // and 保存. Number() makes quantities stored as text comparable, and sorting as text is good
  // enough for single digits.
  expect([taps, lines.map(({ quantity }) => Number(quantity)).sort()]).toEqual([11, [1, 5, 5]])
  expect(errors).toEqual([])
})

test('the arrow of a field offers all suggestions, and a user finds goods by typing their name, a space and their brand', async () => {
  const { errors, open, field, tap, titles, shown } = office.mine
  const { store } = office.boss
  const offered = (id: string) => field(id).locator('.combox-list button').allTextContents()
  const arrow = (id: string) => field(id).getByRole('button', { name: '候选项' })
  await open(`${GROUP}/finance/outMoney/Edit?id=${gid}&back=1`)
  await arrow('type').tap()
  await expect.poll(() => offered('type')).toEqual(['加工款', '货款', '自定义'])

  await store('T_Product', { name: '白卡纸', brand: '双灰 A4', classify: '特种纸' })
  await open(`${GROUP}/production/product/Edit?id=${gid}&back=1`)
  await arrow('classify').tap()
  // Other goods may have added classes of their own, so the list need only contain this one. For
  // the type above, the whole list is fixed.
  await expect.poll(() => offered('classify')).toContain('特种纸')
  // The wide space must separate name and brand, the small a must match A4, and the wide full stop
  // must not matter.
  await field('name').getByRole('textbox').fill('白卡纸　a4。')
  await expect.poll(() => offered('name')).toContain('白卡纸')

  // an account is found by its user's nickname
  const { nickname } = office.clerk.user
  await open(`${GROUP}/groupBook/Edit?id=${gid}&back=1`)
  await tap('选择公司简称')
  await tap('搜索')
  await shown().getByRole('searchbox').fill(nickname)
  // The exact comparison also shows that the search has removed all other accounts.
  await expect.poll(titles).toEqual([nickname])
  expect(errors).toEqual([])
})

test('after a user has chosen 苇板 from a long list, the field offers him all goods whose names contain 苇板', async () => {
  const { page, open, field } = office.mine
  // Together with 苇板 itself this makes 23 matching goods, three more than the list shows at first.
  for (let at = 0; at < 22; at++) await office.boss.store('T_Product', { name: `苇板${at}` })
  await office.boss.store('T_Product', { name: '苇板' })
  await open(`${GROUP}/production/product/Edit?id=${gid}&back=1`)
  const name = field('name')
  const offered = name.locator('.combox-list button:not(.combox-none)')
  const more = name.getByText('上拉显示更多')
  await name.getByRole('button', { name: '候选项' }).tap()
  // `more.tap()` would first scroll to the button, at the end of the list. The list could then load the rest by itself,
  // and the button would be gone before the tap.
  await more.dispatchEvent('click')
  await expect.poll(() => offered.count()).toBeGreaterThan(20)
  // `exact` is needed here, since 苇板0 and the others contain the same word.
  await name.getByText('苇板', { exact: true }).tap()
  await name.getByRole('textbox').tap()
  await expect.poll(() => offered.count()).toBe(20)
  // the list may load the rest by itself, since the tap scrolls it to its end
  const hasAll = expect.poll(() => offered.count()).toBe(23)
  // If the list loads by itself, the button vanishes and the tap would wait in vain. So whichever
  // comes first ends the race, and the next line makes sure of the result.
  await Promise.race([more.tap(), hasAll])
  await hasAll
  // The button goes when there is nothing left to load, either by a tap or by itself.
  const isAtEnd = more.waitFor({ state: 'detached' })
  await Promise.race([more.tap(), isAtEnd])
  await isAtEnd
  // the list stays open
  await page.waitForTimeout(1000)
  expect(await offered.count()).toBe(23)
})

test('if the suggestions for a field get lost in a weak network, the app says so, and the user loads them again by a tap', async () => {
  const { page, open, field } = office.mine
  await office.boss.store('T_Product', { name: '蓝卡纸' })
  await open(`${GROUP}/production/product/Edit?id=${gid}&back=1`)
  const name = field('name')
  // The form has to be there before the network fails, or its own loading would suffer too.
  await name.getByRole('textbox').waitFor()
  const requests = '**/fn/ZSGC'
  await page.route(requests, (route) => route.abort())
  await name.getByRole('textbox').fill('蓝卡')
  const again = name.getByText('加载失败，轻触重试')
  await again.waitFor()
  // No answer has come, so the app must not claim that nothing matches.
  expect(await name.getByText('无匹配项').count()).toBe(0)
  await page.unroute(requests)
  await again.tap()
  await name.locator('.combox-list').getByText('蓝卡纸').waitFor()
})

test('a user who goes to another page while the app checks the stock stays there when the answer comes', async () => {
  const { page, errors, open, tap, card, route } = office.mine
  const { change, store } = office.boss
  const at = (wanted: string) => expect.poll(route).toContain(wanted)
  await store('T_groupBook', { nickname: '小满茶铺', groupCode: 'XMCP0' })
  const _id = await store('T_Product', { name: '麻绳', unit: '个', unitPrice: 2, isStatistics: '1', existCount: 0 })
  // Puts the list below the form, so that there is a page behind it in the history.
  await open(`${GROUP}/production/outProduct/List?id=x&back=1`)
  await at('outProduct/List')
  await open(`${GROUP}/production/outProduct/Edit?id=x&back=1`)
  await tap('选择客户')
  await card('小满茶铺').click()
  const setStock = (existCount: number) => change('T_Product', _id, { existCount })
  // Taps goods that the list shows with a stock of 0 while 5 are there, and leaves the app waiting
  // for the stock. The caller gets a function that delivers the answer, and can do something else
  // before calling it.
  const pickWithSlowAnswer = async () => {
    await setStock(0)
    await tap('增加明细')
    await card('麻绳').waitFor()
    await setStock(5)
    const release = await holdRequests(page, '**/fn/ZSGC', /"projectObj":{"existCount":1}/)
    // Starts to wait before the tap that sends the request. Requests without a body give
    // undefined, which `?? false` turns into a plain no.
    const asked = page.waitForRequest(
      (request) => request.postData()?.includes('"projectObj":{"existCount":1}') ?? false,
    )
    await card('麻绳').getByRole('heading').tap()
    await asked
    return async () => {
      release()
      // Returns only when the whole answer has reached the browser; releasing alone would not
      // ensure that.
      await (await (await asked).response())!.finished()
    }
  }

  let bringAnswer = await pickWithSlowAnswer()
  // The form for new goods cannot load yet, so the answer arrives while the user is between two
  // pages.
  const releaseFiles = await holdRequests(page, '**/assets/**')
  await tap('去添加')
  await bringAnswer()
  // Gives the page time to act on the answer, before the files let it go on.
  await nextFrames(page)
  releaseFiles()
  await at('product/Edit')
  await page.goBack()
  await at('outProduct/Edit')

  bringAnswer = await pickWithSlowAnswer()
  // Resolves when the page calls `goes`, that is, as soon as the app has asked the browser to go
  // back.
  const goes = new Promise<void>((resolve) => void page.exposeFunction('goes', resolve))
  // the browser goes back half a second late, after the answer has come
  await page.evaluate(() => {
    const go = history.go.bind(history)
    history.go = (steps) => {
      ;(window as any).goes()
      setTimeout(go, 500, steps)
    }
  })
  await tap('返回')
  // Ensures the order: the step back has been ordered but not carried out when the answer comes.
  await goes
  await bringAnswer()
  await at('outProduct/Edit')
  await nextFrames(page)
  // If the late answer had caused another step back, it would have hit the form, whose question
  // would now be open.
  expect(await page.getByRole('dialog', { name: /确定离开吗/ }).count()).toBe(0)
  expect(errors).toEqual([])
})

test('a user who taps a picker and goes back before its list has loaded is not led to the list later', async () => {
  const { page, errors, open, tap, route } = office.mine
  const staff = `${GROUP}/personnel/staff`.slice(1)
  await open(`/${staff}/List?id=${gid}&back=1`)
  await expect.poll(route).toBe(`${staff}/List`)
  await open(`/${staff}/Edit?id=${gid}&back=1`)
  await tap('选择名称')
  // This first round shows that the tap does lead away from the staff pages when nothing is held
  // back. Without it the last check could pass for no reason.
  await expect.poll(route).not.toContain(staff)
  await page.goBack()
  await expect.poll(route).toBe(`${staff}/Edit`)
  const release = await holdRequests(page, '**/fn/ZSGC', /"projectObj":{"name_fid":1}/)
  const asked = page.waitForRequest((request) => request.postData()?.includes('"projectObj":{"name_fid":1}') ?? false)
  await tap('选择名称')
  // The user may go back only after the request is on its way, or there would be no late answer to
  // test.
  await asked
  await tap('返回')
  await expect.poll(route).toBe(`${staff}/List`)
  release()
  await (await (await asked).response())!.finished()
  await nextFrames(page)
  // Checked once, after the answer and some frames. Polling would succeed at once and miss a jump
  // that comes later.
  expect(await route()).toBe(`${staff}/List`)
  expect(errors).toEqual([])
})

test('a user who adds the article 灰板 in another size to a delivery sells the new article, and not the old one', async () => {
  const { errors, open, tap, card, says, field, input, route, shown } = office.mine
  const { store, find, first } = office.boss
  await store('T_groupBook', { nickname: '荷塘书店', groupCode: 'HTSD0' })
  const usual = { name: '灰板', brand: '', size: '1194*889', height: '250', color: '白', unit: '张' }
  const _id = await store('T_Product', { ...usual, unitPrice: 2, existCount: 90 })
  await open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  await tap('选择客户')
  await card('荷塘书店').tap()
  await tap('增加明细')
  await tap('去添加')
  // The name alone matches the stored article, since its brand is empty; the app then switches
  // from adding to editing it.
  await field('name').getByRole('textbox').fill('灰板')
  await says('该商品已经存在，将新增切换至编辑')
  // With another size the entry no longer describes the old article, so saving must create a
  // second one.
  await field('size').getByRole('textbox').fill('889*597')
  await shown().getByText('确定', { exact: true }).tap()
  await expect.poll(route).toContain('outProduct/detail')
  await input('quantity').fill('5')
  await shown().getByText('确定', { exact: true }).tap()
  await card('灰板').first().waitFor()
  await input('names').fill('书签')
  await tap('保存')
  await expect.poll(() => find('T_outDetail', { gid, quantity: '5' })).toHaveLength(1)
  const added = (await first('T_Product', { gid, name: '灰板', size: '889*597' }))!
  // The new article begins without stock, so selling 5 leaves -5. The old one must keep its 90.
  expect(added).toMatchObject({ existCount: -5 })
  expect(await first('T_Product', { _id })).toMatchObject({ size: '1194*889', existCount: 90 })
  expect(await find('T_outDetail', { gid, quantity: '5' })).toMatchObject([{ productId: added._id }])
  expect(errors).toEqual([])
})
