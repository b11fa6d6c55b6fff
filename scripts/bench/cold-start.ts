/** Prints how many KB a phone loads when it opens the workbench for the first time, and in how many requests. */
import { goods, loadsOf, onSlowPhone } from '../bench-shared/slow-phone.ts'

const GOAL = { requests: 25, size: 200 }

const noGoods = goods(0)
await onSlowPhone(noGoods, async ({ page, open, shown }) => {
  const devtools = await page.context().newCDPSession(page)
  const loaded = await loadsOf(devtools)
  await open('/pages/tabbar/tabbar-3/tabbar-3')
  await shown().locator('.tile-grid button:visible').first().waitFor()
  await page.waitForLoadState('networkidle')
  const size = loaded.reduce((sum, one) => sum + one.size, 0)
  console.log(
    `cold start to the workbench: ${loaded.length} requests, ${size.toFixed(0)} KB; ` +
      `the goal is at most ${GOAL.requests} requests, ${GOAL.size} KB`,
  )
  if (process.env.ALL) for (const one of loaded) console.log(one.size.toFixed(1).padStart(7), one.name)
})
