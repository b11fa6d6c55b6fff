/** The browser of the tests, which most test files share, and the phones that they open in it. */
import { chromium } from 'playwright-core'
import type { FileChooser, Locator, Page } from 'playwright-core'
import { TestRunner, expect, inject } from 'vitest'
import { findProgram } from '../scripts/system.js'
import { PATIENCE } from './patience.ts'

const executable = () => process.env.BROWSER || findProgram('chromium') || findProgram('google-chrome')

/**
 * Features that the browser of the tests switches off. This list replaces Playwright's own: all lines except the
 * first are copied from there.
 */
const disabledFeatures = [
  // the address bar would load pages of its own; the check of local networks would report an error when a test leaves
  // a page that is still loading its icon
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
      `--disable-features=${disabledFeatures}`,
      // a microphone that hears a beep each second, and needs no permission
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
    ],
  })
  return { endpoint: server.wsEndpoint(), close: () => server.close() }
}

let ownEndpoint = ''

/** Gives this test file its own browser: most files share one browser and its clipboard. */
export async function ownBrowser() {
  const browser = await launch()
  ownEndpoint = browser.endpoint
  return browser.close
}

export interface Phone {
  page: Page
  errors: string[]
  open: (address: string) => Promise<unknown>
  /** The page in front; covered ones stay in the document. */
  shown: () => Locator
  route: () => Promise<string | null>
  title: () => Promise<string | null>
  button: (name: string) => Locator
  tap: (name: string) => Promise<void>
  command: (name: string) => Promise<void>
  field: (id: string) => Locator
  input: (id: string) => Locator
  /** Taps the button at the foot of the form: "保存" for a record, "确定" for a line of a record. */
  finish: () => Promise<void>
  /** Saves the form, which then closes by itself. */
  save: () => Promise<void>
  /** A record of the list, by what it shows. */
  card: (text: string) => Locator
  /** Waits for this text in a message or question that is visible, or has been shown since the last tap. */
  says: (text: string) => Promise<void>
  dialog: () => Locator
  answer: (name: string) => Promise<void>
  stopWaiting: () => Promise<void>
  titles: () => Promise<string[]>
  signIn: (account: { username: string; password: string }) => Promise<void>
  close: () => Promise<void>
}

const phones = new Map<Phone, unknown>()

/** Closes the phones that the test has opened. If it has failed, pictures of all open phones are kept. */
export async function endPhones() {
  const test = TestRunner.getCurrentTest()
  if (test?.result?.state === 'fail') await keepPictures(test.name)
  for (const [phone, opener] of phones) if (opener === test) await phone.close()
}

async function keepPictures(name: string) {
  for (const [index, { page, errors }] of [...phones.keys()].entries()) {
    const path = `tests/pictures/${name.replace(/[^\p{L}\p{N}]+/gu, '-')}-${index + 1}.png`
    await page.screenshot({ path, timeout: 10_000 }).catch(() => {})
    console.error([path, page.url(), ...errors].join('\n'))
  }
}

const touchScreen = { viewport: { width: 390, height: 844 }, deviceScaleFactor: 2, isMobile: true, hasTouch: true }
export const pc = { viewport: { width: 1440, height: 900 }, deviceScaleFactor: 1, isMobile: false, hasTouch: false }

/** Opens a new phone, or a `pc`. Without a token its user is not signed in. */
export async function phone(
  address: string,
  token = '',
  endpoint = ownEndpoint || inject('browser'),
  device = touchScreen,
): Promise<Phone> {
  const browser = await chromium.connect(endpoint)
  const context = await browser.newContext({
    baseURL: address,
    ...device,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
  })
  await context.addInitScript(noteMessages)
  const page = await context.newPage()
  page.setDefaultTimeout(PATIENCE)
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(String(error)))
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()))
  if (token) await page.addInitScript(storeToken, JSON.stringify(token))

  const shown = () => page.locator('.page:visible')
  const button = (name: string) => shown().getByRole('button', { name, exact: true })
  const field = (id: string) => shown().locator(`[data-field=${id}]`)
  const dialog = () => page.locator('.van-dialog:visible')
  const newPhone: Phone = {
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
    async save() {
      const form = await newPhone.route()
      await newPhone.tap('保存')
      await expect.poll(newPhone.route).not.toBe(form)
    },
    says: (text) => expect.poll(() => page.evaluate('said()')).toContain(text),
    card: (text) => shown().locator('.record-card', { hasText: text }),
    dialog,
    answer: (name) => dialog().getByRole('button', { name, exact: true }).tap(),
    stopWaiting: () => page.locator('.waits-long').tap(),
    titles: () => shown().locator('.record-card-title h2').allTextContents(),
    async signIn({ username, password }) {
      await shown().getByPlaceholder('请输入手机').fill(username)
      await shown().getByPlaceholder('请输入密码').fill(password)
      await button('登录').tap()
    },
    async close() {
      phones.delete(newPhone)
      await browser.close()
    },
  }
  phones.set(newPhone, TestRunner.getCurrentTest())
  return newPhone
}

export type Files = Parameters<FileChooser['setFiles']>[0]

export async function chooseFiles(page: Page, ask: () => Promise<unknown>, files: Files) {
  const chooser = page.waitForEvent('filechooser')
  await ask()
  await (await chooser).setFiles(files)
}

/** Runs in the page. `said()` returns the visible messages and those since the last tap, `allSaid()` all messages. */
function noteMessages() {
  const visible = () =>
    [...document.querySelectorAll<HTMLElement>('.van-toast, .van-dialog')].flatMap(({ style, textContent }) =>
      style.display === 'none' ? [] : textContent,
    )
  let shown = visible()
  const noted = [...shown]
  let tapped = 0
  const note = () => {
    const before = shown
    shown = visible()
    noted.push(...shown.filter((text) => !before.includes(text)))
  }
  const saidSince = (from: number) => [...noted.slice(from), ...visible()].join('\n')
  Object.assign(window, { said: () => saidSince(tapped), allSaid: () => saidSince(0) })
  addEventListener('click', () => (tapped = noted.length), true)
  const changes = { childList: true, subtree: true, characterData: true, attributeFilter: ['style'] }
  new MutationObserver(note).observe(document, changes)
}

/** Runs in each page before the app starts, and signs the user in. It skips blank pages, which have no storage. */
function storeToken(token: string) {
  if (location.protocol === 'http:') localStorage.setItem('app:uni_id_token', token)
}

const ANY = /^/

/** Holds back requests to `address` if they contain `words`. Returns a function that lets them go. */
export async function holdRequests(page: Page, address: string, words = ANY) {
  let go = () => {}
  const free = new Promise<void>((resolve) => (go = resolve))
  await page.route(address, async (route) => {
    if (words.test(route.request().postData() ?? '')) await free
    await route.fallback()
  })
  return go
}

/** Requests that contain these words arrive, but their answers get lost. Returns a function that ends this. */
export async function loseAnswers(page: Page, address: string, words = ANY) {
  let isWeak = true
  await page.route(address, async (route) => {
    if (!isWeak || !words.test(route.request().postData() ?? '')) return route.fallback()
    // the phone may be closed by then
    await route.fetch().catch(() => {})
    await route.abort().catch(() => {})
  })
  return () => void (isWeak = false)
}

/** Waits until the page has drawn all that it has received so far. */
export const nextFrames = (page: Page) =>
  page.evaluate('new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))')
