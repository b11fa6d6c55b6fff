/*
 * Plays whole account stories on a phone in the browser, against a test server: registering,
 * changing number and password, closing an account, getting it back, and being hired by a firm.
 * The tests use the pages as a user does, while helpers lose answers or read verification codes
 * straight from the server. Tests that need an account register a mobile number of their own, so
 * they don't meet each other's accounts. The hiring tests at the end share one firm, which the
 * first hiring founds.
 */
import { expect, test } from 'vitest'
import type { Page, Request } from 'playwright-core'
import type { Phone } from './browser.ts'
import { holdRequests, loseAnswers, phone } from './browser.ts'
import { pauseToRead } from './hands.ts'
import { useOffice } from './office.ts'

const office = useOffice({ signedIn: false })

const PAGES = '/pages/tabbar/tabbar-5'
const PROFILE = `${PAGES}/tabbar-5`
const WORKBENCH = '/pages/tabbar/tabbar-3/tabbar-3'
const SETTINGS = `${PAGES}/gear`
const LOGIN = `${PAGES}/login/login`

const NEW_PASSWORD = 'Kq7-vertr-94x-Luwpe'

/**
 * Routes come without the leading slash that the constants have: LOGIN is compared as
 * pages/tabbar/tabbar-5/login/login. Polling gives the app time to change pages.
 */
const expectPage = ({ route }: Phone, wanted: string) => expect.poll(route).toBe(wanted.slice(1))
const agree = async ({ dialog, answer }: Phone) => {
  await dialog().waitFor()
  await pauseToRead()
  await answer('确定')
}

/**
 * Remembers the code that the server had for this number and waits until it differs, so that an
 * old code is not typed when a number asks for its second one. The card limits the search to one
 * part of the page, such as a dialog that lies over a form.
 */
async function typeCode({ shown }: Phone, mobile: string, card = shown()) {
  const before = office.server.code(mobile)
  await card.getByText('获取验证码').tap()
  await expect.poll(() => office.server.code(mobile)).not.toBe(before)
  await card.getByPlaceholder('请输入验证码').fill(office.server.code(mobile)!)
}

async function registerInWeakNetwork(mine: Phone, mobile: string, password: string) {
  const { open, shown, tap } = mine
  await open(`${PAGES}/register/register`)
  await shown().getByPlaceholder('请输入手机号').fill(mobile)
  await shown().getByPlaceholder('请输入6位以上密码').fill(password)
  await typeCode(mine, mobile)
  // The server gets this first registration, but the phone reports a failure. The second tap sends
  // the same form with the same code and has to succeed, although the account may exist by then.
  await loseOneAnswer(mine, 'user-center', () => tap('注册'))
  await mine.says('注册失败，请稍后再试')
  await agree(mine)
  await pauseToRead()
  await tap('注册')
  await mine.says('注册成功')
  await agree(mine)
  await expectPage(mine, PROFILE)
  await shown().getByText(mobile).waitFor()
}

/** Sends a request that arrives, but whose answer gets lost. */
async function loseOneAnswer({ page }: Phone, name: string, ask: () => Promise<unknown>, words?: RegExp) {
  const reconnect = await loseAnswers(page, `**/fn/${name}`, words)
  // The wait for the failure starts before the request is sent, or a quick failure could be
  // missed. The connection comes back only after that failure, so the next attempt gets its
  // answer.
  const lost = page.waitForEvent('requestfailed', (request) => request.url().endsWith(`/fn/${name}`))
  await ask()
  await lost
  reconnect()
}

/** Signs in with this token in another window, or signs out if it is empty. Returns the earlier token. */
const inAnotherWindow = (page: Page, token: string) =>
  page.evaluate((now) => {
    // A new iframe shares the storage of the page but has a window of its own. Changes made
    // through it therefore raise a storage event in the page, as changes in another window would.
    const { localStorage } = document.body.appendChild(document.createElement('iframe')).contentWindow!
    const before = localStorage.getItem('app:uni_id_token') ?? ''
    if (now) localStorage.setItem('app:uni_id_token', now)
    else localStorage.removeItem('app:uni_id_token')
    return before
  }, token)

async function signIn(mine: Phone, username: string, password: string) {
  await mine.open(LOGIN)
  await mine.signIn({ username, password })
}

/**
 * Needs the sign-in page to be on its way or open. Signing in leads to the settings here, so the
 * profile is opened separately to check whose account it is.
 */
async function signInAgain(mine: Phone, username: string, password: string) {
  await expectPage(mine, LOGIN)
  await mine.signIn({ username, password })
  await expectPage(mine, SETTINGS)
  await mine.open(PROFILE)
  await mine.shown().getByText(username).waitFor()
}

/**
 * Starts on the profile page of a signed-in user. The first confirmation submits the code, and
 * only the second one closes the account.
 */
async function closeAccount(mine: Phone, mobile: string) {
  const { shown, tap, dialog } = mine
  await shown().getByText('设置').tap()
  await shown().getByText('注销账号').tap()
  await typeCode(mine, mobile)
  await tap('确定')
  await tap('确定注销')
  await dialog().getByText('账号申诉').waitFor()
  await agree(mine)
  // the settings need a sign-in, and this user is no longer signed in
  await expectPage(mine, LOGIN)
}

async function readThatAccountIsBack(mine: Phone) {
  await mine.dialog().getByText('请用新密码登录').waitFor()
  // Callers come from different forms, so the page is noted before the message is confirmed, and
  // the check is only that the app leaves it.
  const page = await mine.route()
  await agree(mine)
  await expect.poll(mine.route).not.toBe(page)
}

test('a user registers, changes his number and his password, and signs in with the new ones on every phone', async () => {
  const { mine } = office
  const { page, open, shown, tap, route } = mine
  let mobile = '13700000001'

  await open(`${PAGES}/register/register`)
  await shown().getByPlaceholder('请输入手机号').fill(mobile)
  await shown().getByPlaceholder('请输入6位以上密码').fill('first-one')
  // No code has been requested for this number yet, so the server has to refuse this one, and the
  // form has to stay open for a second try.
  await shown().getByPlaceholder('请输入验证码').fill('000000')
  await tap('注册')
  await mine.says('验证码已失效，请重新获取')
  expect(await route()).toBe(`${PAGES}/register/register`.slice(1))
  await typeCode(mine, mobile)
  await tap('注册')
  await agree(mine)
  await expectPage(mine, PROFILE)
  await shown().getByText(mobile).waitFor()

  // the user will sign in with the new number, so he has to prove by a code that it is his
  mobile = '13700000003'
  await shown().getByText('城市：').tap()
  await mine.field('telphone').getByRole('textbox').fill(mobile)
  await tap('保存')
  await typeCode(mine, mobile, page.locator('.prove-phone'))
  await page.locator('.prove-phone').getByRole('button', { name: '确定' }).tap()
  await expectPage(mine, PROFILE)
  await shown().getByText(mobile).waitFor()

  await tap('退出登录')
  await tap('登陆/注册')
  await mine.signIn({ username: mobile, password: 'first-one' })
  await expectPage(mine, PROFILE)
  await shown().getByText(mobile).waitFor()

  // This second phone stays signed in while the first one resets the password. Afterwards it has
  // to land on the sign-in page, where the old password no longer works.
  const other = await phone(office.server.address)
  await signIn(other, mobile, 'first-one')
  await other.shown().getByText(mobile).waitFor()

  await open(`${PAGES}/forget/forget`)
  await typeCode(mine, mobile)
  await shown().getByPlaceholder('请输入6位以上密码').fill(NEW_PASSWORD)
  await shown().getByPlaceholder('请再次输入密码').fill(NEW_PASSWORD)
  // The reset arrives but its answer is lost, so the second tap repeats it with the same code and
  // has to report success.
  await loseOneAnswer(mine, 'user-center', () => tap('确定'), /resetPwd/)
  await mine.says('连接失败')
  await tap('确定')
  await mine.says('密码修改成功')

  await other.page.getByRole('tab', { name: '工作台' }).tap()
  await other.page.getByRole('tab', { name: '我的' }).tap()
  await expectPage(other, `${PAGES}/login/login`)
  await other.signIn({ username: mobile, password: 'first-one' })
  await other.says('手机号或密码错误')
  await other.signIn({ username: mobile, password: NEW_PASSWORD })
  await expect.poll(other.route).not.toBe(LOGIN.slice(1))
  await other.page.getByRole('tab', { name: '我的' }).tap()
  await other.shown().getByText(mobile).waitFor()
})

test('a visitor can read the legal texts, also without a network', async () => {
  const { page, open, shown } = office.mine
  // the page with the links to the texts loads them in advance
  const coming = new Set<Request>()
  // Holds the requests under way. The listeners are set before the page opens, and the size is
  // checked only after both texts were requested; an earlier zero could mean that loading had not
  // begun. A failed request stays in the set, so the test would time out.
  page.on('request', (request) => coming.add(request))
  page.on('requestfinished', (request) => coming.delete(request))
  const texts = ['protocolText', 'policyText'].map((name) => page.waitForRequest(`**/assets/${name}*`))
  await open(`${PAGES}/privacy/privacy`)
  await Promise.all(texts)
  await expect.poll(() => coming.size).toBe(0)
  await page.context().setOffline(true)
  for (const [name, beginning] of [
    ['《服务协议》', '1. 协议的接受'],
    ['《隐私政策》', '适用范围'],
  ] as const) {
    await shown().getByText(name).tap()
    await shown().getByText(beginning).waitFor()
    await page.goBack()
  }
  await page.context().setOffline(false)
  await shown().getByText('《服务协议》').tap()
  await shown().getByText('《开源软件许可》').tap()
  // Each entry has to begin with the package's name and a version number, with the licence
  // somewhere after it. Unlike a dot, [^] also matches line breaks.
  for (const name of ['vue', 'vant', '@breezystack/lamejs', '@tabler/icons'])
    await page.getByText(new RegExp(`^${name} \\d[^]*(MIT|LESSER)`)).waitFor()
  await page.getByText('返回').tap()
  await shown().first().waitFor()
})

test('a user closes his account in a weak network, and gets it back', async () => {
  const { mine } = office
  const { shown, tap, page, dialog } = mine
  const mobile = '13700000002'
  // The clock is replaced before the app's page opens, so that the timers of the app can be paused
  // later.
  await page.clock.install()
  await registerInWeakNetwork(mine, mobile, 'my-secret')

  await shown().getByText('设置').tap()
  await shown().getByText('注销账号').tap()
  await expectPage(mine, `${PAGES}/destruction/destruction`)
  await typeCode(mine, mobile)
  await tap('确定')
  await mine.button('确定注销').waitFor()
  // From here the page's timers stand still until runFor or resume moves them, so messages and
  // page changes that wait for a timer come only when the test lets them.
  await page.clock.pauseAt(Date.now() + 60_000)
  // the request never arrives, and he signs out in another window: he still has his account
  await page.route('**/fn/ZSGC', (route) => route.abort(), { times: 1 })
  await tap('确定注销')
  await mine.says('连接失败')
  const token = await inAnotherWindow(page, '')
  // Now the request is refused for lack of a sign-in. As the first one never arrived, the app must
  // not conclude that the account is closed.
  await tap('确定注销')
  await mine.says('请先登陆')
  expect(await page.evaluate('allSaid()')).not.toContain('账号注销完成')
  // Puts the token back, so that the next attempt is made by a signed-in user again.
  await inAnotherWindow(page, token)
  await page.clock.runFor(3000)

  // the server closes the account, but its answer gets lost
  const release = await holdRequests(page, '**/fn/user-center')
  await loseOneAnswer(mine, 'ZSGC', () => tap('确定注销'))
  // a server in trouble can't tell the phone whether the account is closed
  await page.route('**/fn/ZSGC', (route) => route.fulfill({ status: 503, json: { msg: '请稍后再试' } }), { times: 1 })
  await tap('确定注销')
  await mine.says('请稍后再试')
  // only now the phone learns that its sign-in has ended
  release()
  // The clock is paused, so each poll moves it by 100 ms; otherwise a message that waits for a
  // timer would never show.
  const said = () => page.clock.runFor(100).then(() => page.evaluate('said()'))
  await expect.poll(said).toContain('请先登陆')
  // Unlike the refusal above, this one follows a request whose answer was lost. The app now has to
  // tell the user that the account is closed.
  await tap('确定注销')
  await dialog().getByText('30天内您可以通过页面路径').waitFor()
  // the app does not open the sign-in page over the message that the account is closed
  await page.clock.runFor(3000)
  await page.clock.resume()
  await agree(mine)
  await expectPage(mine, SETTINGS)

  await expectPage(mine, LOGIN)
  await mine.signIn({ username: mobile, password: 'my-secret' })
  await mine.says('手机号或密码错误')
  await tap('账号申诉')
  await shown().getByPlaceholder('请输入要找回的手机号').fill(mobile)
  await tap('确定')
  await typeCode(mine, mobile)
  await page.route(
    '**/fn/ZSGC',
    async (route) => {
      // The server carries out the request, but the phone is told that it timed out. The form then
      // returns to the number, and confirming it again has to report the account as restored
      // without another code.
      await route.fetch()
      await route.fulfill({ status: 504, json: { msg: '操作超时' } })
    },
    { times: 1 },
  )
  await tap('确定')
  await shown().getByPlaceholder('请输入要找回的手机号').waitFor()
  await tap('确定')
  await dialog().getByText('该账号已恢复').waitFor()
  await agree(mine)
  await signInAgain(mine, mobile, 'my-secret')
})

test('a user who has closed his account and registers again gets his account and his company back', async () => {
  const { mine } = office
  const { page, open, shown, tap, dialog, answer } = mine
  const mobile = '13700000004'
  // Doesn't wait for a result, because the two calls end differently: the first creates an
  // account, the second raises the question about the closed one.
  const fill = async (password: string) => {
    await open(`${PAGES}/register/register`)
    await shown().getByPlaceholder('请输入手机号').fill(mobile)
    await shown().getByPlaceholder('请输入6位以上密码').fill(password)
    await typeCode(mine, mobile)
    await tap('注册')
  }
  await fill('my-secret')
  await expectPage(mine, PROFILE)
  await agree(mine)
  await tap('创建组织')
  await mine.input('groupname').fill('青木工坊')
  await tap('保存')
  await expectPage(mine, PROFILE)
  await closeAccount(mine, mobile)

  await fill('new-secret')
  // the back key closes the question without an answer: no second account is made, and the form stays open
  await dialog().getByText('有一个已注销的账号').waitFor()
  await page.goBack()
  await dialog().waitFor({ state: 'hidden' })
  await expectPage(mine, `${PAGES}/register/register`)
  await tap('注册')
  await dialog().getByText('有一个已注销的账号').waitFor()
  await answer('找回原账号')
  await readThatAccountIsBack(mine)
  // The account takes the password from the second registration, not the one it was closed with.
  // The company on the workbench then shows that it is the old account.
  await signInAgain(mine, mobile, 'new-secret')
  await open(WORKBENCH)
  await shown().getByRole('heading', { name: '青木工坊', level: 1 }).waitFor()
})

test('a user who sets a new password for his closed account gets the account back, and signs in with this password', async () => {
  const { mine } = office
  const mobile = '13700000007'
  await registerInWeakNetwork(mine, mobile, 'my-secret')
  await closeAccount(mine, mobile)
  await mine.open(`${PAGES}/forget/forget`)
  await mine.shown().getByPlaceholder('请输入您的手机号').fill(mobile)
  await typeCode(mine, mobile)
  await mine.shown().getByPlaceholder('请输入6位以上密码').fill(NEW_PASSWORD)
  await mine.shown().getByPlaceholder('请再次输入密码').fill(NEW_PASSWORD)
  await mine.tap('确定')
  await mine.answer('去找回')
  await readThatAccountIsBack(mine)
  await signInAgain(mine, mobile, NEW_PASSWORD)
})

const FIRM = '竹月书屋'

async function toTab(mine: Phone, name: string, wanted: string) {
  await mine.page.getByRole('tab', { name }).tap()
  await expectPage(mine, wanted)
}

// The last entry of each row is the action that must make the app look for a firm again: a tap on
// the workbench itself, or leaving it and coming back.
test.each([
  ['13700000005', 'taps a tile there', (mine: Phone) => mine.shown().locator('.tile-grid button').first().tap()],
  [
    '13700000006',
    'comes back to it',
    async (mine: Phone) => {
      await toTab(mine, '我的', PROFILE)
      await toTab(mine, '工作台', WORKBENCH)
    },
  ],
])(
  'a user (%s) who is hired while he looks at the workbench finds his firm as soon as he %s',
  async (mobile, _, looks) => {
    const { mine } = office
    await registerInWeakNetwork(mine, mobile, 'my-secret')
    await toTab(mine, '工作台', WORKBENCH)
    await mine.shown().getByText('您还没有组织').waitFor()
    await takeOn(mobile)
    await looks(mine)
    await findFirm(mine)
  },
)

test('a user who is hired before he first opens the workbench finds his firm there', async () => {
  const { mine } = office
  const mobile = '13700000008'
  await registerInWeakNetwork(mine, mobile, 'my-secret')
  // The profile page already says that the user has no company, so the app knows this answer
  // before he is hired, and the workbench must not rely on it.
  await mine.shown().getByText('您还没有组织').waitFor()
  await takeOn(mobile)
  await toTab(mine, '工作台', WORKBENCH)
  await findFirm(mine)
})

/**
 * Kept across tests, so that the firm is founded once and later workers join the same one.
 */
let firm: string | undefined

async function takeOn(mobile: string) {
  const { boss } = office
  firm ??= await boss.foundCompany(FIRM)
  // The worker is found by his number, so he must have registered before he is hired. The staff
  // entry points to his user id.
  const worker = (await boss.first('uni-id-users', { telphone: mobile }))!
  await boss.store('T_staff', { gid: firm, name: '江小雪', name_fid: worker._id, state: '1' })
}

async function findFirm({ title, shown }: Phone) {
  await expect.poll(title).toBe(FIRM)
  await expect.poll(() => shown().getByText('您还没有组织').count()).toBe(0)
}
