import { expect, test } from 'vitest'
import type { Page, Request, Route } from 'playwright-core'
import { readSettings } from '#cloud/settings.ts'
import type { Phone } from './browser.ts'
import { befriend } from './chats.ts'
import { gid, GROUP, useOffice } from './office.ts'
import { PATIENCE } from './patience.ts'

const { administrator } = readSettings()
const office = useOffice({ signedIn: false })
const LATE_ANSWER_AFTER = 1500
const TAPS_AGAIN_AFTER = 3000

/** Two requests are of the same kind if they differ only in their values, such as the id of a record. */
function kindOf(request: Request): string {
  const path = new URL(request.url()).pathname
  const asked = path.startsWith('/fn/') ? (request.postDataJSON() ?? {}) : {}
  const { tbname = '', M_action = '', action = '', matchObj } = asked
  return [path, tbname, M_action, action, ...Object.keys(matchObj ?? {})].join(' ')
}

const troubles: ((route: Route) => Promise<unknown>)[] = [
  (route) => route.abort(),
  async (route) => {
    await route.fetch()
    await route.abort()
  },
  async (route) => {
    const response = await route.fetch()
    await new Promise((resolve) => setTimeout(resolve, LATE_ANSWER_AFTER))
    await route.fulfill({ response })
  },
]

/** Each kind of request meets the `troubles` in turn: it gets lost, its answer gets lost, its answer comes late. */
async function weaken(page: Page) {
  const seen = new Map<string, number>()
  await page.route(/\/(fn|files|assets)\//, async (route) => {
    const kind = kindOf(route.request())
    const times = seen.get(kind) ?? 0
    seen.set(kind, times + 1)
    // the app's files get lost only once: after that the browser has them in its cache
    const trouble = kind.startsWith('/assets/') && times > 0 ? undefined : troubles[times]
    await (trouble ? trouble(route) : route.continue()).catch(() => {})
  })
  return seen
}

/** Repeats a `step` until its result shows, as users do when nothing has happened, and waits longer each time. */
async function repeatUntil(done: () => Promise<unknown>, step: () => Promise<unknown>) {
  const { page } = office.mine
  const isDone = () => done().catch(() => false)
  let wait = TAPS_AGAIN_AFTER
  const tried = async () => {
    // an earlier tap may have closed the form after all: the test must not wait a minute for a button that is gone
    page.setDefaultTimeout(wait)
    await step().catch(() => {})
    page.setDefaultTimeout(PATIENCE)
    for (const since = Date.now(); !(await isDone()) && Date.now() - since < wait;) await page.waitForTimeout(100)
    wait *= 1.5
    return isDone()
  }
  await expect.poll(tried, { timeout: 5 * PATIENCE }).toBeTruthy()
}

const isWaiting = ({ page }: Phone) => page.locator('.van-toast__loading:visible, .van-loading:visible').count()

test('a user in a weak network stores everything once, and no page waits for ever', async () => {
  const { mine, boss, clerk } = office
  const [chat, theirs] = [await befriend(boss, clerk), await befriend(clerk, boss)]
  await boss.store('T_groupBook', { nickname: '白鹭茶行', groupCode: 'BLCH0' })
  await boss.store('T_Product', { name: '礼盒', unit: '个', unitPrice: 2.5, isStatistics: '1', existCount: 10 })
  await boss.store('T_Product', { name: '纸箱', unit: '个' })
  await boss.store('T_staff', { name: '韩梅', jobNum: '1002', gid })
  const { page, open, route, shown, tap, field, card, titles, input } = mine
  await page.goto('/')
  const seen = await weaken(page)
  const fillIn = (id: string, text: string) => input(id).fill(text)
  const isAt = (end: string) => async () => (await route())?.endsWith(end)

  await repeatUntil(isAt('/login'), () => open('/pages/tabbar/tabbar-5/login/login'))
  await repeatUntil(
    async () => !(await isAt('/login')()),
    () => mine.signIn(administrator),
  )

  await repeatUntil(
    async () => (await titles()).includes('礼盒'),
    () => open(`${GROUP}/production/product/List?id=${gid}&back=1`),
  )
  await tap('搜索')
  await repeatUntil(
    async () => (await titles()).join() === '礼盒',
    () => shown().getByRole('searchbox').fill('礼'),
  )

  await repeatUntil(
    () => field('supplier').isVisible(),
    () => open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`),
  )
  await repeatUntil(
    () => card('白鹭茶行').isVisible(),
    () => field('supplier').click(),
  )
  await repeatUntil(
    () => field('supplier').isVisible(),
    () => card('白鹭茶行').click(),
  )
  await repeatUntil(
    () => card('礼盒').isVisible(),
    () => tap('增加明细'),
  )
  await card('礼盒').locator('.quantity-box .van-field input').fill('4')
  await repeatUntil(
    () => field('names').isVisible(),
    () => tap('确定'),
  )
  await fillIn('names', '雨天')
  await repeatUntil(
    async () => !(await isAt('/Edit')()),
    () => tap('保存'),
  )

  // even in this weak network, a new worker can't get the job number of a colleague
  await repeatUntil(
    () => field('jobNum').isVisible(),
    () => open(`${GROUP}/personnel/staff/Edit?id=${gid}&back=1`),
  )
  await fillIn('name', '李雷')
  await fillIn('jobNum', '1002')
  await input('name').click()
  await repeatUntil(
    async () =>
      (await boss.find('T_staff', { name: '李雷' })).length === 0 && (await page.getByText('重复').count()) > 0,
    () => tap('保存'),
  )

  const box = () => shown().getByLabel('消息', { exact: true })
  await repeatUntil(
    () => box().isVisible(),
    () => open(`/pages/tabbar/tabbar-2/chat/chat?back=1&indexId=${chat}&str=x`),
  )
  await box().fill('到了')
  await tap('发送')
  const heard = async () => {
    await clerk.call('receiveChat', { since: 0 })
    return (await clerk.find('T_friendLog', { sid: theirs, content: '到了' })).length
  }
  await expect.poll(heard).toBe(1)

  expect(await boss.find('T_outProduct', { names: '雨天' })).toMatchObject([{ dueAmount: 10 }])
  expect(await boss.find('T_Product', { name: '礼盒' })).toMatchObject([{ existCount: 6 }])
  expect(await boss.find('T_staff', { jobNum: '1002', gid })).toHaveLength(1)
  await expect.poll(() => isWaiting(mine)).toBe(0)
  expect(seen.size).toBeGreaterThan(30)
})

test('a form opens when its record is loaded, even if the server never answers one of the remaining requests', async () => {
  const id = await office.boss.store('T_Product', { name: '樟木盒', gid })
  /** Opens the form. The first request of the kind `lost` is never answered. Returns the kinds that were sent. */
  const start = async (lost = '') => {
    const { page, close } = await office.clerk.phone()
    // switches off time-outs, which would open the form after a minute
    await page.addInitScript(() => void (AbortSignal.timeout = () => new AbortController().signal))
    const asked = new Set<string>()
    await page.route(/\/fn\//, async (route) => {
      const kind = kindOf(route.request())
      const isFirst = !asked.has(kind)
      asked.add(kind)
      if (kind !== lost || !isFirst) await route.continue().catch(() => {})
    })
    await page.goto(`/#/${GROUP}/production/product/Edit?_id=${id}&back=1`)
    await page.locator('[data-field=name]:visible').waitFor()
    await close()
    return asked
  }
  // without its record there is no form
  const kinds = [...(await start())].filter((kind) => !kind.includes('T_Product'))
  expect(kinds.length).toBeGreaterThan(4)
  await Promise.all(kinds.map(start))
})
