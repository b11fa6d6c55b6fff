/*
 * Drives pages with single and repeated touches, thrown wheels and pinches, and checks that each
 * acts on what the user meant. A frequent pattern is to wait until a page or sheet can be touched,
 * often with a trial tap, to slow the phone down, and then to tap at coordinates and poll for the
 * result. Where a second tap must do nothing, `nextFrames` usually comes before the check, so that
 * a late effect has time to show.
 */
import { expect, test } from 'vitest'
import type { Locator } from 'playwright-core'
import { shownPlace } from '#app/fields/city/place.ts'
import { nextFrames } from './browser.ts'
import { addressOfChat, befriend, messagesOn } from './chats.ts'
import { valueAtStop, compose, drag, pinch, placeOf, slowDown, tapAt, tapTwice, throwWheel } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'

/** These tests touch the page as fingers do. Many of the tests run on a slow phone. */
const office = useOffice({ books: true })

const sheet = () => office.mine.page.locator('.van-popup--bottom:visible')
const confirm = () => sheet().getByRole('button', { name: '确认' })
const wheels = () => sheet().locator('.van-picker-column:visible')
const leaveForm = `${GROUP}/personnel/holiday/Edit?guId=${gid}&back=1`

test('a user who confirms a date while its wheels still turn gets the date at which they would stop', async () => {
  const { page, open, field, button } = office.mine
  await open(leaveForm)
  await button('保存').waitFor()
  await slowDown(page)
  await field('startDate').locator('.pick-line').tap()
  // `trial` waits until the button stands still and can be hit, but does not tap. The sheet has to
  // be in its place before the wheels are thrown and the button's place is taken.
  await confirm().tap({ trial: true })
  const year = await valueAtStop(wheels().nth(0))
  const month = await throwWheel(wheels().nth(1), 100)
  const day = await throwWheel(wheels().nth(2), -100)
  // A tap at coordinates goes off at once, whereas a locator would first check and wait, and the
  // wheels could come to rest meanwhile.
  await tapAt(page, await placeOf(confirm()))
  await expect.poll(() => field('startDate').locator('.pick-line').textContent()).toContain(`${year}-${month}-${day}`)
})

test('a user who confirms a city while the province still turns gets a city of that province', async () => {
  const { page, open, field, button } = office.mine
  await open(`${GROUP}/groupBook/Edit?id=${gid}&back=1`)
  await button('保存').waitFor()
  await slowDown(page)
  await field('city').locator('.pick-line').tap()
  await wheels().first().waitFor()
  await confirm().tap({ trial: true })
  const province = await throwWheel(wheels().nth(0), 100)
  const city = await throwWheel(wheels().nth(1), 60)
  await tapAt(page, await placeOf(confirm()))
  await expect.poll(() => field('city').locator('.pick-line').textContent()).toContain(shownPlace(`${province}${city}`))
})

/** All messages since the app was started: each save shows one as soon as it begins. */
const allMessages = () => office.mine.page.evaluate('allSaid()')

const APART = [150, 600, 1400]

test.each(APART)('a double tap (%i ms) that opens a form does not save it', async (apart) => {
  const { page, open, shown, button } = office.mine
  await open(`${GROUP}/finance/lendMoney/List?guId=${gid}&back=1`)
  await button('去添加').waitFor()
  await slowDown(page)
  // The second tap falls on whatever lies in this place 150, 600 or 1400 ms later, be it the list
  // or the form.
  await tapTwice(button('去添加'), apart)
  await shown().locator('.form-foot button').waitFor()
  await nextFrames(page)
  expect(await allMessages()).not.toContain('正在更新')
  // the next tap on "save" is meant, and works
  await shown().locator('[data-field=cause] textarea').fill('买纸')
  // A wanted save does show the message, so its absence above means that no save had begun.
  await button('保存').tap()
  await expect.poll(allMessages).toContain('正在更新')
})

test.each(APART)('a double tap (%i ms) that opens the tools uses none of them', async (apart) => {
  const { page, open, button } = office.mine
  await open(`${GROUP}/finance/lendMoney/Edit?guId=${gid}&back=1`)
  await button('保存').waitFor()
  await slowDown(page)
  await tapTwice(button('操作'), apart)
  await nextFrames(page)
  await page.locator('.tool-drawer:visible').waitFor()
  expect(await allMessages()).not.toContain('正在更新')
})

test.each(APART)('a double tap (%i ms) that confirms a date does not empty the field behind it', async (apart) => {
  const { page, open, field, button } = office.mine
  await open(leaveForm)
  await button('保存').waitFor()
  await field('startDate').locator('.pick-line').tap()
  await confirm().tap({ trial: true })
  const [x, y] = await placeOf(confirm())
  await sheet().getByRole('button', { name: '取消' }).tap()
  await sheet().waitFor({ state: 'hidden' })
  // scrolls the form until the button that empties the field lies where 确认 was
  const clear = field('endDate').locator('.field-clear')
  await clear.evaluate((one: HTMLElement, place) => {
    const scroll = one.closest('.page-scroll')!
    // Padding above and below gives the form room to scroll, even if its own content is short.
    scroll.firstElementChild!.setAttribute('style', 'padding: 800px 0')
    // Moves the middle of the button to the height `place`: with its top at 500, a height of 20
    // and `place` 460, the form scrolls by 500 + 10 − 460 = 50, and the middle goes from 510 to
    // 460.
    scroll.scrollTop += one.getBoundingClientRect().top + one.clientHeight / 2 - place
  }, y)
  await slowDown(page)
  await field('startDate').locator('.pick-line').tap()
  await confirm().tap({ trial: true })
  // The first tap confirms. The second comes to the same point when the sheet may have gone, and
  // there the button that empties the other field now lies.
  await tapAt(page, [x, y], [0, apart])
  await sheet().waitFor({ state: 'hidden' })
  await nextFrames(page)
  expect(await field('endDate').locator('.pick-line').textContent()).toMatch(/^\d{4}-/)
})

test('a very fast double tap confirms only the “from” day of a search, and does not set the “to” day', async () => {
  const { page, open, tap } = office.mine
  await open(`${GROUP}/finance/lendMoney/List?guId=${gid}&back=1`)
  await tap('搜索')
  await tap('高级搜索')
  const days = page.locator('.advanced-search .field-range .pick-line')
  await days.first().tap()
  await slowDown(page)
  // The second tap follows after 40 ms. If it counted, it would confirm the day on the other side
  // of the range too.
  await tapAt(page, await placeOf(page.locator('.van-picker:visible').getByRole('button', { name: '确认' })), [0, 40])
  await expect.poll(() => days.first().textContent()).toMatch(/^\d{4}-/)
  await nextFrames(page)
  expect(await days.last().textContent()).toBe('截止')
})

// the phone is not slowed down here: the list of customers is there before the second tap
test.each([300, 600, 900])('a double tap (%i ms) that opens the list of customers picks none', async (apart) => {
  const { page, open, shown, button, field, route } = office.mine
  await open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  await button('保存').waitFor()
  await tapTwice(field('supplier').locator('.field-pick'), apart)
  await nextFrames(page)
  // A reachable card shows that the list is open, and the route below that it stayed open: picking
  // a customer would have led back to the form.
  await shown().locator('.record-card').first().tap({ trial: true })
  expect(await route()).toMatch(/groupBook\/List$/)
})

const inFront = (route: string) => `.page:visible[data-route$="${route}"]`

test.each([
  ['leads home', `${GROUP}/finance/lendMoney/Edit?guId=${gid}&back=1`, '主页', inFront('tabbar-5')],
  ['opens a page from the bar', '/pages/tabbar/tabbar-2/tabbar-2', '加朋友', inFront('ListAdd')],
  ['opens the search', `${GROUP}/finance/lendMoney/List?guId=${gid}&back=1`, '搜索', '[type=search]:visible'],
  ['opens suggestions', `${GROUP}/production/outProduct/Edit?id=${gid}&back=1`, '候选项', '.combox-list'],
])('a double tap %s, and the second tap does not undo that', async (_, address, name, opened) => {
  const { page, open, button } = office.mine
  for (const apart of [150, 500]) {
    // the app starts anew, so that the next page is still to be loaded
    await page.goto('about:blank')
    await open(address)
    await button(name).first().waitFor()
    await slowDown(page)
    await tapTwice(button(name).first(), apart)
    await page.locator(opened).waitFor()
    await nextFrames(page)
    // Zero would mean that the second tap closed what the first opened, two that it opened the
    // same again.
    expect(await page.locator(opened).count()).toBe(1)
  }
})

test('a double tap that sends a message leaves the keyboard open', async () => {
  const { page, open, shown, button } = office.mine
  await open(addressOfChat(await befriend(office.boss, office.clerk)))
  await slowDown(page)
  await shown().getByLabel('消息', { exact: true }).tap()
  await compose(page, 'hao', '好')
  await tapTwice(button('发送'), 300)
  await expect.poll(() => messagesOn(office.mine)).toContain('> 好')
  expect(await button('收起').count()).toBe(0)
  expect(await page.evaluate('document.activeElement.ariaLabel')).toBe('消息')
})

test('a user who taps fast in one place is not held up: each tap counts', async () => {
  const { page, open, shown, route } = office.mine
  await open(`${GROUP}/personnel/menu?menuId=${gid}&back=1`)
  const entry = shown().getByRole('button', { name: '员工', exact: true })
  // The place is measured once and used on two pages: first it hits the entry of the menu, then
  // the card of the list that has come there.
  const place = await placeOf(entry)
  await tapAt(page, place)
  await expect.poll(route).toMatch(/staff\/List$/)
  const card = shown().locator('.record-card').first()
  await card.tap({ trial: true })
  await tapAt(page, place)
  await expect.poll(route).toMatch(/staff\/Edit$/)

  await open(`${GROUP}/production/product/List?SelId=${gid}&back=1&sign=1`)
  // Five taps within 600 ms, each 150 ms after the last, have to give 5. If one were taken for a
  // double tap and dropped, the number would be lower.
  await tapAt(page, await placeOf(shown().locator('.van-stepper__plus').first()), [0, 150, 300, 450, 600])
  await expect.poll(() => shown().locator('.van-stepper input').first().inputValue()).toBe('5')
})

async function placeAtRest(scroll: Locator) {
  let top = -1
  // The left side is read before the assignment on the right, so each reading is compared with the
  // one before it. Readings of 120, 150 and 150 give false, false and true; the −1 at the start
  // equals no scroll position.
  const isAtRest = async () => top === (top = await scroll.evaluate((one) => one.scrollTop))
  await expect.poll(isAtRest, { interval: 100 }).toBe(true)
  return top
}

test('a user goes back through several pages by quick taps in one place', async () => {
  const { page, open, button, route } = office.mine
  await open('/pages/tabbar/tabbar-5/tabbar-5')
  await expect.poll(route).toMatch(/tabbar-5$/)
  for (const next of ['personnel/staff/List', 'finance/lendMoney/List']) {
    await open(`${GROUP}/${next}?guId=${gid}&back=1`)
    await expect.poll(route).toContain(next)
  }
  await tapAt(page, await placeOf(button('返回')))
  await expect.poll(route).toMatch(/staff/)
  await tapAt(page, await placeOf(button('返回')))
  await expect.poll(route).toMatch(/tabbar-5$/)
})

test('a page can be scrolled as soon as it is there, and a tap then picks what lies under the finger', async () => {
  const { page, open, shown, field, button, route } = office.mine
  await open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  await button('保存').waitFor()
  const place = await placeOf(field('supplier').locator('.field-pick'))
  await tapAt(page, place)
  await shown().locator('.record-card').first().waitFor()
  await drag(page, place, [place[0], place[1] - 150], 80)
  expect(await placeAtRest(shown().locator('.page-scroll'))).toBeGreaterThan(0)
  // This is the same point as before the drag. The list has moved under it and stands still, so
  // the tap must pick the card that lies there now.
  await tapAt(page, place)
  await expect.poll(route).toMatch(/Edit$/)
})

test('each of three quick taps on a wheel turns it by one item', async () => {
  const { page, open, field, button } = office.mine
  await open(`${GROUP}/personnel/holiday/Edit?guId=${gid}&back=1`)
  await button('保存').waitFor()
  await field('startDate').locator('.pick-line').tap()
  await confirm().tap({ trial: true })
  const wheel = wheels().nth(1)
  const chosen = async () => Number(await wheel.locator('.van-picker-column__item--selected').textContent())
  const month = await chosen()
  const { x, y, width, height } = (await wheel.boundingBox())!
  // Turning towards the middle of the year keeps three steps inside 1 to 12: month 6 goes up to 9,
  // month 7 down to 4.
  const step = month > 6 ? -1 : 1
  // The neighbouring item lies 44 px above or below the middle. Each tap brings it to the middle,
  // so the same point then holds the next one.
  await tapAt(page, [x + width / 2, y + height / 2 + step * 44], [0, 400, 800])
  await expect.poll(chosen).toBe(month + 3 * step)
})

test('a user who has saved a record adds the next one with a tap in the same place', async () => {
  const { page, open, field, button, route } = office.mine
  await open(`${GROUP}/finance/lendMoney/List?guId=${gid}&back=1`)
  await button('去添加').tap()
  await field('amount').locator('input').fill('5')
  await field('cause').locator('textarea').fill('买纸')
  // One point has to lie on 保存 in the form and on 去添加 in the list, so the height comes from 保存 and
  // the 100 is fixed.
  const place: [number, number] = [100, (await placeOf(button('保存')))[1]]
  await tapAt(page, place)
  await expect.poll(route).toMatch(/List$/)
  await button('去添加').tap({ trial: true })
  await tapAt(page, place)
  await expect.poll(route).toMatch(/Edit$/)
})

test('a user can zoom the page with two fingers while the date picker is open', async () => {
  const { page, open, field, button } = office.mine
  // The listener has to be there before the app's scripts run, and an init script does that for
  // the document loaded next.
  await page.addInitScript(() => {
    const taken: boolean[] = []
    const note = (event: TouchEvent) => {
      // `defaultPrevented` is final only after all listeners have run, so it is read in a later
      // task.
      if (event.touches.length === 2) setTimeout(() => taken.push(event.defaultPrevented))
    }
    addEventListener('touchmove', note, { capture: true, passive: true })
    Object.assign(window, { taken })
  })
  await open(leaveForm)
  await button('保存').waitFor()
  await field('startDate').locator('.pick-line').tap()
  await confirm().tap({ trial: true })
  await pinch(page, [200, 300], 2)
  await expect.poll(() => page.evaluate('taken.length')).toBeGreaterThan(1)
  expect(await page.evaluate('taken')).not.toContain(true)
})

test('the user is told when a dictated address is too long for its field', async () => {
  const { page, open, field, says, button } = office.mine
  await open(`${GROUP}/groupBook/Edit?id=${gid}&back=1`)
  await button('保存').waitFor()
  await field('address').locator('textarea').tap()
  // Six characters ten times make 60. The message speaks of 10 left out, so 50 go into the field.
  await compose(page, '', '广东省东莞市'.repeat(10))
  await says('内容过长，最后10个字没有填入')
})

test('a dictated name is stored without the full stop that dictation ends with', async () => {
  const { page, open, field, input, button } = office.mine
  const { find } = office.boss
  await open(`${GROUP}/groupBook/Edit?id=${gid}&back=1`)
  await button('保存').waitFor()
  await field('nickname').locator('textarea').tap()
  await compose(page, '', '青禾木行。')
  // Leaving the name lets the app complete `username`: 青禾木行。 loses its full stop and gets 有限公司
  // behind it.
  await input('address').tap()
  await expect.poll(() => input('username').inputValue()).toBe('青禾木行有限公司')
  // the app also removes the full stop if the user saves while the cursor is still in the field
  await field('nickname').locator('textarea').tap()
  await compose(page, '', '。')
  await button('保存').tap()
  await expect
    .poll(() => find('T_groupBook', { username: '青禾木行有限公司' }))
    .toMatchObject([{ nickname: '青禾木行' }])
})
