/** The browser of the tests: one for all of them, a fresh phone for each. */
import { spawnSync } from 'node:child_process'
import { chromium } from 'playwright-core'
import type { Page } from 'playwright-core'
import { inject } from 'vitest'

const path = (name: string) => spawnSync('sh', ['-c', `command -v ${name}`], { encoding: 'utf8' }).stdout.trim()

const executable = () => process.env.BROWSER || path('chromium') || path('google-chrome')

export async function launch() {
  const server = await chromium.launchServer({
    executablePath: executable(),
    args: ['--disable-gpu', '--disable-quic', '--no-first-run', '--disable-background-networking'],
  })
  return { endpoint: server.wsEndpoint(), close: () => server.close() }
}

export interface Phone {
  page: Page
  /** What the console said of errors. */
  errors: string[]
  close: () => Promise<void>
}

/** A phone with nothing stored on it yet, at the tests' common server or at another. */
export async function phone(address = inject('address'), endpoint = inject('browser')): Promise<Phone> {
  const browser = await chromium.connect(endpoint)
  const context = await browser.newContext({
    baseURL: address,
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 2,
    isMobile: true,
    hasTouch: true,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
  })
  const page = await context.newPage()
  page.setDefaultTimeout(10_000)
  const errors: string[] = []
  page.on('pageerror', (error) => errors.push(String(error)))
  page.on('console', (message) => message.type() === 'error' && errors.push(message.text()))
  return { page, errors, close: () => browser.close() }
}

/** The page in front; covered ones stay in the document. */
export const front = (page: Page) => page.locator('.page:visible')

/** A finger on the glass, from one place to another. */
export async function drag(page: Page, from: [number, number], to: [number, number]) {
  const glass = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', [x, y]: [number, number]) =>
    glass.send('Input.dispatchTouchEvent', { type, touchPoints: type === 'touchEnd' ? [] : [{ x, y }] })
  await touch('touchStart', from)
  for (let step = 1; step <= 8; step++) {
    await touch('touchMove', [from[0] + ((to[0] - from[0]) * step) / 8, from[1] + ((to[1] - from[1]) * step) / 8])
  }
  await touch('touchEnd', to)
}
