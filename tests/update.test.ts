/*
 * Blocks the index script or the stylesheets while the start page opens, waits for the retry
 * notice, then lifts the block: the page must appear without another goto.
 */
import { expect, test } from 'vitest'
import { useOffice } from './office.ts'

const office = useOffice({ signedIn: false })

test.each(['**/assets/index-*.js', '**/assets/*.css'])(
  'a page of which %s does not come says so, and tries again until it is there',
  async (part) => {
    const { page, shown } = office.mine
    await page.route(part, (route) => route.abort())
    await page.goto('/')
    await page.getByText('加载失败，正在重试…').waitFor()
    await page.unroute(part)
    await shown().waitFor()
    expect(await page.getByText('加载失败').count()).toBe(0)
  },
)
