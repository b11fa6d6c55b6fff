/*
 * Checks that the app survives the loss of its own scripts and styles: a blocked file leads to a
 * message and a later start by itself, and a file that fails once is loaded again without a
 * restart.
 */
import { expect, test } from 'vitest'
import { nextFrames } from './browser.ts'
import { useOffice } from './office.ts'

const office = useOffice({ signedIn: false })

test.each([
  ['script', '**/assets/index-*.js'],
  ['style', '**/assets/*.css'],
])('while the app’s %s can’t be loaded, the user is told so; afterwards the app opens by itself', async (_, part) => {
  const { page, shown } = office.mine
  await page.route(part, (route) => route.abort())
  await page.goto('/')
  await page.getByText('加载失败，正在重试…').waitFor()
  await page.unroute(part)
  await shown().waitFor()
  expect(await page.getByText('加载失败').count()).toBe(0)
})

test('a file of the app that arrives at the second attempt does not restart the app', async () => {
  const { page, shown } = office.mine
  await page.goto('about:blank')
  await page.clock.install()
  let wasLost = false
  await page.route(/assets.(?!index).*css$/, (route) => {
    // Only the first stylesheet request is lost; a request for the same file of another type
    // passes and does not use up the one failure.
    if (wasLost || route.request().resourceType() !== 'stylesheet') return route.fallback()
    wasLost = true
    return route.abort()
  })
  await page.goto('/#/pages/tabbar/tabbar-5/login/login')
  await shown().getByPlaceholder('请输入手机').fill('137')
  // Collected only once the login page is shown, so a `/` in the list means that the app's page
  // was loaded again.
  const requested: string[] = []
  page.on('request', (request) => request.method() === 'GET' && requested.push(new URL(request.url()).pathname))
  await page.clock.runFor(4000)
  await nextFrames(page)
  const hasRestarted = requested.includes('/')
  expect([wasLost, hasRestarted]).toEqual([true, false])
})
