/** What a phone that has never seen the app loads until the workbench stands: requests, and bytes as they travel. */
import { goods, onSlowPhone } from '../slow-phone.ts'

const MOST = { requests: 25, size: 200 }

await onSlowPhone(goods(0), async ({ page, open, shown }) => {
  const glass = await page.context().newCDPSession(page)
  await glass.send('Network.enable')
  const names = new Map<string, string>()
  const loaded: { name: string; size: number }[] = []
  glass.on('Network.requestWillBeSent', ({ requestId, request }) => names.set(requestId, request.url))
  const kept = new Set<string>()
  glass.on('Network.requestServedFromCache', ({ requestId }) => kept.add(requestId))
  glass.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    const name = names.get(requestId) ?? ''
    if (/^http/.test(name) && !kept.has(requestId)) loaded.push({ name, size: encodedDataLength / 1024 })
  })
  await open('/pages/tabbar/tabbar-3/tabbar-3')
  await shown().locator('.tile-grid button:visible').first().waitFor()
  await page.waitForLoadState('networkidle')
  const size = loaded.reduce((sum, one) => sum + one.size, 0)
  console.log(
    `cold start to the workbench: ${loaded.length} requests, ${size.toFixed(0)} KB; ` +
      `at most ${MOST.requests} requests, ${MOST.size} KB`,
  )
  if (process.env.ALL) for (const one of loaded) console.log(one.size.toFixed(1).padStart(7), one.name)
})
