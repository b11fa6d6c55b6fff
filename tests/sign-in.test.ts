/*
 * Follows users through signing in, being refused, changing accounts and signing out, and checks
 * which page they reach and what becomes of unsaved input and records. A company is founded once
 * before the tests, so that its name, 青木工坊, shows whose pages are open. Some tests sign in on
 * `office.mine`, others take a phone of `office.boss`. Late or lost answers are made by holding or
 * aborting requests to `/fn/`.
 */
import { beforeAll, expect, test } from 'vitest'
import { readSettings } from '#cloud/settings.ts'
import { nextFrames, holdRequests } from './browser.ts'
import { signInTo, GROUP, useOffice } from './office.ts'

const { administrator: boss, demo: clerk } = readSettings()
const office = useOffice({ signedIn: false })

beforeAll(async () => {
  await office.boss.foundCompany('青木工坊', { main_bit: '1' })
})

const name = () => office.mine.shown().locator('.field', { hasText: '部组名称' }).getByRole('textbox')

/**
 * Gives the app a token that the server refuses. A second window stores the token, since the app does not notice
 * changes that are made to the storage in its own window.
 */
async function endSignIn() {
  const other = await office.mine.page.context().newPage()
  // localStorage belongs to an origin, so this window needs some address of the app's server; a
  // picture gives that without starting the app a second time.
  await other.goto('/logo.png')
  await other.evaluate(() => localStorage.setItem('app:uni_id_token', '"ended"'))
  await other.close()
}

test('a user who signs in again finds what he typed into a form; a different user finds the form empty', async () => {
  const { page, open, shown, button, command, signIn } = office.mine
  const asked = page.getByText('请先登陆!!!')
  await open('/pages/tabbar/tabbar-5/login/login')
  await button('登录').waitFor()
  expect(await asked.count()).toBe(0)
  await open('/pages/tabbar/tabbar-3/tabbar-3')
  await asked.waitFor()
  await signIn(boss)
  await shown().getByRole('heading', { name: '青木工坊', level: 1 }).waitFor()
  await open(`${GROUP}/structure/Edit?id=x&back=1`)
  await name().fill('细木组')

  await endSignIn()
  // Saving brings the refused token to the server. The form was never stored, so the name found
  // after the next sign-in can only be the kept input.
  await command('保存')
  await signIn(boss)
  await expect.poll(() => name().inputValue()).toBe('细木组')

  await endSignIn()
  await command('保存')
  await signIn(clerk)
  await expect.poll(() => name().inputValue()).toBe('')
  await page.goBack()
  await shown().getByRole('heading', { name: '体验集团', level: 1 }).waitFor()
  // `content()` is the markup of the whole document, so the boss's company may not remain on a
  // hidden page either.
  expect(await page.content()).not.toContain('青木工坊')
})

test('a slow sign-in does not close the page that its user reads meanwhile', async () => {
  const { page, open, route, shown, signIn, says } = office.mine
  // The clock has to be replaced before the app loads, so that the timers it sets can be run
  // forward below.
  await page.clock.install()
  await open('/pages/tabbar/tabbar-5/login/login')
  const release = await holdRequests(page, '**/fn/user-center', /"login"/)
  await signIn(boss)
  await shown().getByText('注册账号').tap()
  await expect.poll(route).toContain('register')
  release()
  await says('登录成功')
  // Timers that the sign-in has set for the next three seconds fire now, so a delayed change of
  // page would show in the route.
  await page.clock.runFor(3000)
  await nextFrames(page)
  expect(await route()).toContain('register')
})

test('after signing out, the workbench and the pages of a company lead to the sign-in page', async () => {
  // This test signs out, so it needs a session of its own. The other tests share the session of `office.boss`.
  const mine = await (await signInTo(office.server.address, boss)).phone()
  const { page, open, route, shown } = mine
  await open('/pages/tabbar/tabbar-3/tabbar-3')
  await shown().getByRole('heading', { name: '青木工坊', level: 1 }).waitFor()
  await page.getByRole('tab', { name: '我的' }).tap()
  await shown().getByText('退出登录').tap()
  await shown().getByText('登陆/注册').waitFor()
  const [signIn, everybodys] = ['pages/tabbar/tabbar-5/login/login', 'pages/tabbar/tabbar-5/privacy/privacy']
  for (const address of [
    '/pages/tabbar/tabbar-3/tabbar-3',
    `${GROUP}/menu?groupId=x&back=1`,
    `${GROUP}/stock/Table?id=x`,
  ]) {
    await open(address)
    await expect.poll(route).toBe(signIn)
    // A page open to everybody lies between two rounds. Without it the route would still be the
    // sign-in page of the round before, and the next poll would pass at once.
    await open(`/${everybodys}`)
    await expect.poll(route).toBe(everybodys)
  }
})

test.each([
  [`${GROUP}/structure/List?id=x&back=1`, '.record-card'],
  ['/pages/tabbar/tabbar-5/tabbar-5', '.profile-marks'],
])('the app finishes its start as soon as it reaches the back end: %s', async (address, record) => {
  const mine = await office.boss.phone()
  const { page, open, shown } = mine
  await page.goto('/logo.png')
  await page.route('**/fn/**', (route) => route.abort())
  await open(address)
  await page.getByText('连接失败，请检查网络！').waitFor()
  // Nothing is reloaded or tapped from here on, so the records appear only if the app tries again
  // by itself.
  await page.unroute('**/fn/**')
  await shown().locator(record).first().waitFor()
})

test('a user finds his own records, however late his sign-in is confirmed', async () => {
  const _id = await office.boss.store('T_address', { recipient: '江小雪' })
  const mine = await office.boss.phone()
  const { page, open, shown, card, field } = mine
  const openLate = async (address: string) => {
    const release = await holdRequests(page, '**/fn/user-center')
    await open(`/pages/tabbar/tabbar-5/address/${address}&back=1`)
    await shown().waitFor()
    release()
  }
  await openLate('List?id=x')
  await card('江小雪').waitFor()
  await page.goto('about:blank')
  await openLate(`Edit?_id=${_id}`)
  await expect.poll(() => field('recipient').getByRole('textbox').inputValue()).toBe('江小雪')
})

test('a user who signs out is told what he loses by that', async () => {
  const { page, open, shown, signIn, dialog, answer } = office.mine
  await open('/pages/tabbar/tabbar-5/login/login')
  await signIn(boss)
  await shown().getByText('退出登录').waitFor()
  await open(`${GROUP}/structure/Edit?id=x&back=1`)
  await name().fill('雕刻组')
  // The app is left without saving; the one form filled above is the one unsaved piece that the
  // question below counts.
  await page.goto('about:blank')
  await open('/pages/tabbar/tabbar-5/tabbar-5')
  await shown().getByText('退出登录').tap()
  await dialog().getByText('还有1份内容没有保存，退出后会丢失。确定退出吗？').waitFor()
  await answer('取消')
  await open(`${GROUP}/structure/Edit?id=x&back=1`)
  await expect.poll(() => name().inputValue()).toBe('雕刻组')
})
