/*
 * Works through forms, lists and popups with keys alone, and checks after each step where the
 * focus is. `reach` walks by Tab to a target and `enter` then presses Enter on it, so a control
 * that Tab cannot get to fails the test. The walk goes on from the present focus, which is why the
 * tests also check that a closed popup or a finished choice puts the focus back. Along the way
 * `barriers` must find nothing in the open popups, and some requests are held back to catch the
 * app while it is loading.
 */
import { expect, test } from 'vitest'
import type { Locator } from 'playwright-core'
import { barriers } from './barriers.ts'
import { holdRequests, nextFrames } from './browser.ts'
import { gid, GROUP, useOffice } from './office.ts'
import { useKeys } from './sheets.ts'

const office = useOffice()

const { press, type } = useKeys(office)
/**
 * Lets running animations finish, so that a popup is examined at rest and not while it is still
 * fading in.
 */
const animationEnd = (shown: Element) => Promise.all(shown.getAnimations().map(({ finished }) => finished))
/**
 * The usual keys for a context menu do here what a long press does by finger.
 */
const LONG_PRESS = 'Shift+F10'
const isReached = (target: Locator) => target.evaluate((element) => element === document.activeElement)

/**
 * Presses Tab before it looks, so a target that already has the focus is left and found again only
 * after a full round. Where the focus is already right, the tests press the next key directly.
 * After 60 steps it gives up with an error that names the target.
 */
async function reach(target: Locator) {
  await target.waitFor()
  for (let steps = 0; steps < 60; steps++) {
    await press('Tab')
    if (await isReached(target)) return
  }
  throw new Error(`Tab does not lead to ${target}`)
}
const enter = async (target: Locator) => {
  await reach(target)
  await press('Enter')
}

test('a user with only a keyboard enters a delivery', async () => {
  const { page, shown, button, field, route } = office.mine
  const { store, find, first } = office.boss
  await store('T_groupBook', { nickname: '白鹭茶行', groupCode: 'BLCH0' })
  await store('T_Product', { name: '礼盒', unit: '个', unitPrice: 2.5, isStatistics: '0' })
  const isAt = (part: string) => expect.poll(route).toContain(part)

  await page.goto('/#/pages/tabbar/tabbar-1/tabbar-1')
  await enter(page.getByRole('tab', { name: '工作台' }))
  await isAt('tabbar-3')
  // Tab leads to the selected tab of the row, and the arrow keys go on from there to 商品.
  await reach(shown().getByRole('tab', { selected: true }))
  const goods = shown().getByRole('tab', { name: '商品' })
  while (!(await isReached(goods))) await press('ArrowRight')
  await press('Enter')
  await enter(button('商品出库'))
  await isAt('outProduct/List')
  await enter(button('去添加'))
  await isAt('outProduct/Edit')

  // the customer is missing: screen readers learn that this field is wrong
  await enter(button('保存').last())
  const customer = shown().getByRole('textbox', { name: '客户' })
  await expect.poll(() => customer.getAttribute('aria-invalid')).toBe('true')
  await enter(button('选择客户'))
  await isAt('groupBook/List')
  await enter(shown().getByRole('link', { name: '白鹭茶行' }))
  await isAt('outProduct/Edit')
  // The way back from the list of customers must end on the button that opened it, or the user
  // would have to start again at the top of the form.
  await expect.poll(() => isReached(button('选择客户'))).toBe(true)
  await enter(button('增加明细'))
  await isAt('product/List')
  await reach(shown().getByRole('textbox', { name: '礼盒 数量' }))
  // Selects what the field already holds, so that the 4 replaces it. 4 boxes at 2.5 make the 10
  // expected below.
  await press('Control+a')
  await type('4')
  await enter(button('确定'))
  await isAt('outProduct/Edit')
  await expect.poll(() => field('amount').getByRole('textbox', { name: '金额' }).inputValue()).toBe('10')
  const discount = shown().getByRole('textbox', { name: '优惠额' })
  await reach(discount)
  await type('一')
  await expect.poll(() => discount.getAttribute('aria-invalid')).toBe('true')
  // Follows the reference from the field to its message, as a screen reader does: a message that
  // is only visible nearby would not pass.
  const reason = `#${await discount.getAttribute('aria-describedby')}`
  expect(await page.locator(reason).textContent()).toBe('请只填数字')
  // Takes the wrong character out again, so the discount is empty and the amount due stays 10.
  await press('Backspace')
  await reach(shown().getByRole('textbox', { name: '系列名称' }))
  await type('中秋礼盒')
  await enter(button('保存').last())
  // The message must stand in a live region, because the focus is elsewhere and a screen reader
  // would otherwise not speak it.
  await page.locator('[aria-live]').getByText('操作已完成！').waitFor()
  await isAt('outProduct/List')
  const [delivery] = await find('T_outProduct', { names: '中秋礼盒' })
  expect(delivery).toMatchObject({ supplier: '白鹭茶行', dueAmount: 10 })
  expect(await first('T_outDetail', { sid: delivery!._id })).toMatchObject({ quantity: 4 })

  await enter(shown().getByRole('link', { name: '白鹭茶行' }))
  await isAt('outProduct/Edit')
})

test('a user with only a keyboard chooses by arrow keys and closes popups by Escape, and the focus then returns to where it was', async () => {
  const { page, open, shown, button, field, route } = office.mine
  await open(`${GROUP}/personnel/staff/Edit?id=${gid}&back=1`)
  const sheet = page.locator('.van-popup:visible')
  const isBack = (to: Locator) => expect.poll(() => isReached(to)).toBe(true)

  await reach(shown().getByRole('radiogroup', { name: '性别' }).getByRole('radio').first())
  // In a group of radio buttons the arrow key both moves the focus and chooses, so the second
  // option must be checked without a further key.
  await press('ArrowRight')
  const sex = field('sex').getByRole('radio').nth(1)
  expect(await sex.getAttribute('aria-checked')).toBe('true')
  await isBack(sex)

  // on a display with high contrast only the chosen option has a visible tick
  await page.emulateMedia({ forcedColors: 'active' })
  const tickColour = (radio: Locator) => radio.locator('.van-icon').evaluate((icon) => getComputedStyle(icon).color)
  await expect.poll(() => tickColour(field('sex').getByRole('radio').first())).toBe('rgba(0, 0, 0, 0)')
  await expect.poll(() => tickColour(sex)).toBe('rgb(255, 255, 255)')
  await page.emulateMedia({ forcedColors: 'none' })

  const birthday = field('birthday').getByRole('button', { name: /^生日/ })
  await enter(birthday)
  await expect.poll(() => sheet.locator(':focus').textContent()).toMatch(/^\d{4}$/)
  // Escape drops the turn of the wheel: the button must still show no digit, which means no date.
  await press('ArrowUp', 'Escape')
  await isBack(birthday)
  expect(await birthday.textContent()).not.toMatch(/\d/)
  // The focus is already on the button. `enter` would first press Tab and walk away from it.
  await press('Enter')
  const year = () => sheet.locator(':focus').textContent()
  await expect.poll(year).toMatch(/^\d{4}$/)
  expect(await barriers(page, '.van-popup')).toEqual([])
  const before = Number(await year())
  await press('ArrowUp')
  // ArrowUp turns the wheel to the row above, which is the year before: from 1990 it would go to
  // 1989.
  await expect.poll(year).toBe(String(before - 1))
  // Tab goes on to the next wheel, and Enter accepts the date from there. The year chosen before
  // must survive this.
  await press('Tab', 'ArrowUp', 'Enter')
  await isBack(birthday)
  expect(await birthday.textContent()).toContain(String(before - 1))

  const residence = shown().getByRole('textbox', { name: '住宿' })
  await reach(residence)
  // Empties the field and then walks into the suggestions: down to the first, down to the second,
  // and up to the first again.
  await press('Control+a', 'Delete', 'ArrowDown', 'ArrowDown', 'ArrowUp')
  const first = await field('residence').locator('.combox-list :focus').textContent()
  await press('Enter')
  await isBack(residence)
  expect(await residence.inputValue()).toBe(first!.trim())
  expect(await field('residence').locator('.combox-list').count()).toBe(0)

  await reach(button('返回'))
  await page.keyboard.down('Enter')
  // the user still holds the key when the question appears: the repeated key must not answer it
  const question = page.getByRole('dialog', { name: /确定离开吗/ })
  await question.waitFor()
  // The key has not been released since the first `down`, so the browser receives this one as a
  // repeat.
  await page.keyboard.down('Enter')
  await page.keyboard.up('Enter')
  await question.evaluate(animationEnd)
  expect(await barriers(page, '.van-popup')).toEqual([])
  // Escape answers the question with no: the form stays open and the focus returns to the button
  // that raised it.
  await press('Escape')
  await isBack(button('返回'))
  expect(await route()).toContain('staff/Edit')
})

test('a user with only a keyboard loads the last suggestions of a long list, and the focus stays in the list', async () => {
  const { page, open, field } = office.mine
  // 22 products fill one portion of 20 suggestions and leave 2 for the next. The request after
  // that finds nothing more, and it is the one held back below.
  for (let at = 0; at < 22; at++) await office.boss.store('T_Product', { name: `苇板${at}` })
  await open(`${GROUP}/production/product/Edit?id=${gid}&back=1`)
  const name = field('name')
  const offered = name.locator('.combox-list button:not(.combox-none)')
  const more = name.locator('.combox-list .combox-none')
  const loadEnd = await holdRequests(page, '**/fn/ZSGC', /"page":3/)
  await reach(name.getByRole('textbox'))
  await page.keyboard.insertText('苇板')
  await expect.poll(() => offered.count()).toBe(20)
  while (!(await isReached(more))) await press('ArrowDown')
  await press('Enter')
  await expect.poll(() => offered.count()).toBe(22)
  while (!(await isReached(more))) await press('ArrowDown')
  await press('Enter')
  loadEnd()
  // The button that loads more has the focus at the moment it disappears. A browser drops the
  // focus of a removed element, so the app has to move it to a suggestion.
  await more.waitFor({ state: 'detached' })
  expect(await name.locator('.combox-list :focus').textContent()).toContain('苇板')
})

test('a user with only a keyboard opens and closes the filter of a list, ticks a record and deletes it', async () => {
  const { page, open, shown, card, button } = office.mine
  const { store, first } = office.boss
  const _id = await store('T_groupBook', { nickname: '听雨茶舍' })
  await open(`${GROUP}/groupBook/List?id=${gid}&back=1`)
  await enter(button('搜索'))
  await enter(button('高级搜索'))
  // The focus must enter the dialog as it opens, since the next Tab would otherwise go on in the
  // page behind it.
  await expect.poll(() => isReached(page.getByRole('dialog', { name: '高级搜索' }))).toBe(true)
  expect(await barriers(page, '.van-popup')).toEqual([])
  // Escape closes the wheels with the cities, and not the filter below them
  const city = page.getByRole('dialog', { name: '高级搜索' }).locator('.pick-line').first()
  await enter(city)
  await expect.poll(() => page.locator('.van-picker :focus').count()).toBe(1)
  await press('Escape')
  await expect.poll(() => isReached(city)).toBe(true)
  await press('Escape')
  await expect.poll(() => isReached(button('高级搜索'))).toBe(true)
  await enter(button('取消'))

  await reach(shown().getByRole('link', { name: '听雨茶舍' }))
  await press(LONG_PRESS)
  await enter(button('操作'))
  const remove = page.getByRole('dialog').getByRole('button', { name: '删除选中' })
  await remove.waitFor()
  expect(await barriers(page, '.van-popup')).toEqual([])
  await enter(remove)
  await enter(page.locator('.van-dialog').getByRole('button').last())
  await expect.poll(() => card('听雨茶舍').count()).toBe(0)
  // The card has gone from the page, and this shows that the record has gone from the server too.
  expect(await first('T_groupBook', { _id })).toBeUndefined()
})

test('when a user with only a keyboard presses 确认 before the list of cities has loaded, the field keeps its city', async () => {
  const { page, open, field } = office.mine
  // The function that would release the requests is not kept, so the list of cities does not
  // arrive during this test.
  await holdRequests(page, '**/regions*')
  await open(`${GROUP}/groupBook/Edit?id=${gid}&back=1`)
  const city = field('city').locator('.pick-line')
  await expect.poll(() => city.textContent()).toContain('深圳市')
  await enter(city)
  await enter(page.locator('.van-popup:visible').getByRole('button', { name: '确认' }))
  // Gives the page time to draw. Read at once, the old city could still be there although the
  // field was about to lose it.
  await nextFrames(page)
  expect(await city.textContent()).toContain('深圳市')
})

test('tabbing past the tiles of the workbench does not move them', async () => {
  const { page, shown } = office.mine
  await page.goto('/#/pages/tabbar/tabbar-3/tabbar-3')
  const tile = shown().locator('.menu-tile', { hasText: '应收汇总' })
  await reach(tile)
  const before = await tile.boundingBox()
  await reach(page.getByRole('tab', { name: '工作台' }))
  // The box is measured from the edge of the window, so a tile also counts as moved if the focus
  // has scrolled the page.
  expect(await tile.boundingBox()).toEqual(before)
})
