/** The browser of the tests: one for all of them, a fresh phone for each. */
import { chromium } from 'playwright-core'
import type { FileChooser, Locator, Page } from 'playwright-core'
import { TestRunner, expect, inject } from 'vitest'
import { onPath } from '../scripts/system.js'
import { PATIENCE } from './patience.ts'

const executable = () => process.env.BROWSER || onPath('chromium') || onPath('google-chrome')

/**
 * The address bar that nobody sees loads pages of its own for each phone, which takes as long as ours; and a page that
 * is left for an empty one may not ask this machine for its icon any more, which is no fault of ours. The last list of
 * this kind counts, so it names again what Playwright turns off and pages can tell.
 */
const needless = [
  'WebUIOmniboxPopup,WebUIOmniboxFullPopup,WebUIOmniboxAimPopup,LocalNetworkAccessChecks',
  'AvoidCorsURLLoaderRestartOnRedirect,AvoidUnnecessaryBeforeUnloadCheckSync,DestroyProfileOnBrowserClose,PaintHolding',
  'HttpsUpgrades,HttpsFirstBalancedModeAutoEnable,ThirdPartyStoragePartitioning,SuppressFullscreenFromUnfocusedView',
  'AimEnabled,LensOverlay,MediaRouter,NetworkTimeServiceQuerying,OptimizationHints,PreconnectToSearch',
]

export async function launch() {
  const server = await chromium.launchServer({
    executablePath: executable(),
    args: [
      '--disable-gpu',
      '--disable-quic',
      '--no-first-run',
      '--disable-background-networking',
      `--disable-features=${needless}`,
      // a microphone that hears a beep each second, and that everybody allows
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
    ],
  })
  return { endpoint: server.wsEndpoint(), close: () => server.close() }
}

let own = ''

/** All pages of a browser have one clipboard, and all files one browser: who copies and pastes has one to himself. */
export async function ownBrowser() {
  const browser = await launch()
  own = browser.endpoint
  return browser.close
}

export interface Phone {
  page: Page
  /** What the console said of errors. */
  errors: string[]
  /** Opens a page of the app over the one in front. */
  open: (address: string) => Promise<unknown>
  /** The page in front; covered ones stay in the document. */
  shown: () => Locator
  route: () => Promise<string | null>
  title: () => Promise<string | null>
  button: (name: string) => Locator
  tap: (name: string) => Promise<void>
  /** Chooses one of the page's tools. */
  command: (name: string) => Promise<void>
  /** A field of the form, by its column. */
  field: (id: string) => Locator
  /** Where one types in it. */
  input: (id: string) => Locator
  /** Taps the button at the foot of the form: "保存", or "确定" where something is handed back. */
  finish: () => Promise<void>
  /** A record of the list, by what it shows. */
  card: (text: string) => Locator
  /** Waits for words of the app, in a message or a question, that have come since the last tap. */
  says: (text: string) => Promise<void>
  /** The question or message that waits for an answer. Also the waiting sign has the role of a dialog. */
  dialog: () => Locator
  answer: (name: string) => Promise<void>
  titles: () => Promise<string[]>
  /** Fills in the sign-in form. */
  enter: (account: { username: string; password: string }) => Promise<void>
  close: () => Promise<void>
}

const phones = new Set<Phone>()

/** What all phones show when a test has failed: the rest of its story, since the next run may well be green. */
async function tellFailure() {
  const test = TestRunner.getCurrentTest()
  if (test?.result?.state !== 'fail') return
  for (const [index, { page, errors }] of [...phones].entries()) {
    const path = `tests/pictures/${test.name.replace(/[^\p{L}\p{N}]+/gu, '-')}-${index + 1}.png`
    await page.screenshot({ path, timeout: 10_000 }).catch(() => {})
    console.error([path, page.url(), ...errors].join('\n'))
  }
}

const glass = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, isMobile: true, hasTouch: true }
/** A PC on which nobody touches the screen. */
export const desk = { viewport: { width: 1440, height: 900 }, deviceScaleFactor: 1, isMobile: false, hasTouch: false }

/** A phone, or a `desk`, with nothing stored on it but a sign-in, if one is given. */
export async function phone(
  address: string,
  token = '',
  endpoint = own || inject('browser'),
  device = glass,
): Promise<Phone> {
  const browser = await chromium.connect(endpoint)
  const context = await browser.newContext({
    baseURL: address,
    ...device,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
  })
  await context.addInitScript(listen)
  const page = await context.newPage()
  page.setDefaultTimeout(PATIENCE)
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(String(error)))
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()))
  if (token) await page.addInitScript(keep, JSON.stringify(token))

  const shown = () => page.locator('.page:visible')
  const button = (name: string) => shown().getByRole('button', { name, exact: true })
  const field = (id: string) => shown().locator(`[data-field=${id}]`)
  const dialog = () => page.locator('.van-dialog:visible')
  const made: Phone = {
    page,
    errors,
    open: (to) => page.goto(`/#${to}`),
    shown,
    route: () => shown().getAttribute('data-route'),
    title: () => shown().getByRole('heading', { level: 1 }).textContent(),
    button,
    tap: (name) => button(name).tap(),
    async command(name) {
      await button('操作').tap()
      await page.locator('.tool-drawer:visible').getByText(name, { exact: true }).tap()
    },
    field,
    input: (id) => field(id).locator('input, textarea').first(),
    finish: () => shown().locator('.form-foot button').tap(),
    says: (text) => expect.poll(() => page.evaluate('said()')).toContain(text),
    card: (text) => shown().locator('.record-card', { hasText: text }),
    dialog,
    answer: (name) => dialog().getByRole('button', { name, exact: true }).tap(),
    titles: () => shown().locator('.record-card-title h2').allTextContents(),
    async enter({ username, password }) {
      await shown().getByPlaceholder('请输入手机').fill(username)
      await shown().getByPlaceholder('请输入密码').fill(password)
      await button('登录').tap()
    },
    async close() {
      await tellFailure()
      phones.delete(made)
      await browser.close()
    },
  }
  phones.add(made)
  return made
}

export type Files = Parameters<FileChooser['setFiles']>[0]

/** Hands over files where the app asks for them. */
export async function chooseFiles(page: Page, ask: () => Promise<unknown>, files: Files) {
  const chooser = page.waitForEvent('filechooser')
  await ask()
  await (await chooser).setFiles(files)
}

/** Runs in the page. Messages pass by, and a busy test looks when they are gone; those from before a tap are no answer. */
function listen() {
  const visible = () =>
    [...document.querySelectorAll<HTMLElement>('.van-toast, .van-dialog')].flatMap(({ style, textContent }) =>
      style.display === 'none' ? [] : textContent,
    )
  let shown = visible()
  const heard = [...shown]
  let tapped = 0
  const hear = () => {
    const before = shown
    shown = visible()
    heard.push(...shown.filter((text) => !before.includes(text)))
  }
  Object.assign(window, { said: (from = tapped) => [...heard.slice(from), ...visible()].join('\n') })
  addEventListener('click', () => (tapped = heard.length), true)
  const changes = { childList: true, subtree: true, characterData: true, attributeFilter: ['style'] }
  new MutationObserver(hear).observe(document, changes)
}

/** Runs in the page. A blank one has no storage. */
function keep(token: string) {
  if (location.protocol === 'http:') localStorage.setItem('app:uni_id_token', token)
}

/** Holds back what is asked at an address, where the question has such words, until the function that it resolves is called. */
export async function hold(page: Page, address: string, words = /^/) {
  let go = () => {}
  const free = new Promise<void>((resolve) => (go = resolve))
  await page.route(address, async (route) => {
    if (words.test(route.request().postData() ?? '')) await free
    await route.fallback()
  })
  return go
}

/** What is asked like that arrives, and its answers get lost until the function is called. */
export async function loseAnswers(page: Page, address: string, words = /^/) {
  let isWeak = true
  await page.route(address, async (route) => {
    if (!isWeak || !words.test(route.request().postData() ?? '')) return route.fallback()
    // the phone may be closed by then
    await route.fetch().catch(() => {})
    await route.abort().catch(() => {})
  })
  return () => void (isWeak = false)
}

/** What the page has heard by now is on the glass. */
export const drawn = (page: Page) =>
  page.evaluate('new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))')
