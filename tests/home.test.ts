/*
 * Compares the home tab and the badges of the workbench with figures worked out here from the raw
 * records on the server. The helpers at the top put records into months by China time and add up
 * their amounts, while others read a tile from the page or the stored chart data from
 * `localStorage`. The tests share one office with books, so expected numbers are computed from
 * what the server holds at that moment and not written down. Later tests cover a new company, a
 * dismissal, failed requests and the return to the app.
 */
import { expect, test } from 'vitest'
import { chinaParts, chinaTime, now } from '#model/clock.ts'
import { WAITING } from '#model/open-records.ts'
import type { Doc } from '#model/request.ts'
import { holdRequests } from './browser.ts'
import type { Phone } from './browser.ts'
import { pauseToRead, pullAndRead } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'

const office = useOffice({ books: true })

/**
 * The Canadian format puts the year first, as in 2024-05, so the first seven characters name a
 * month and can be compared as text.
 */
const china = new Intl.DateTimeFormat('en-CA', { timeZone: 'Asia/Shanghai', year: 'numeric', month: '2-digit' })
const monthOf = ({ register_date }: Doc) => china.format(register_date).slice(0, 7)
/**
 * Adds in hundredths and rounds once at the end: 0.1 and 0.2 become 10 + 20 = 30 and give 0.3,
 * where plain addition gives 0.30000000000000004.
 */
const total = (numbers: number[]) => Math.round(numbers.reduce((sum, one) => sum + one * 100, 0)) / 100
/**
 * `dueAmount` goes before `amount` even when it is 0: a record with 0 due and an amount of 60
 * counts as 0. If both are missing, or the value is not a number, the record adds 0.
 */
const amounts = (records: Doc[]) => total(records.map(({ dueAmount, amount }) => Number((dueAmount ?? amount) || 0)))

const tile = ({ shown }: Phone, title: string) => shown().locator('.report-tiles > *', { hasText: `${title}:` })
const valueOf = async (phone: Phone, title: string) =>
  (await tile(phone, title).textContent())!.replace(`${title}:`, '').trim()
/** The figures that the phone has stored: when the app starts again, it draws the charts from them. */
const storedCharts = ({ page }: Phone): Promise<Doc> =>
  page.evaluate(() => JSON.parse(localStorage.getItem('app:tabbar1') ?? '{}'))

/**
 * Holds the promise and not the finished id, so a second caller who comes while the company is
 * still being founded waits for the same one.
 */
let founded: Promise<string> | undefined
/** Several tests share this company, since a user can found only three. */
const newCompany = () => (founded ??= office.boss.foundCompany('青木工坊'))

test('the home tab shows the figures of each month, and months begin at midnight China time', async () => {
  const { boss, mine } = office
  const { year, month } = chinaParts(now())
  const turnOfMonth = chinaTime(year, month - 2)
  // The first two receipts lie one millisecond apart, on either side of a month's start, and must
  // land in different months. The third falls just before the six months shown, so its 50,000 must
  // appear in no sum.
  for (const [amount, register_date] of [
    [1000.4, turnOfMonth - 1],
    [200.3, turnOfMonth],
    [50_000, chinaTime(year, month - 5) - 1],
  ])
    await boss.store('T_inMoney', { amount, register_date, supplier: '云朵烘焙' })

  await mine.page.goto('/')
  const charts = mine.shown().locator('.home-chart')
  await expect.poll(() => charts.count()).toBe(4)
  for (const chart of await charts.all()) await chart.scrollIntoViewIfNeeded()
  await expect.poll(() => charts.locator('canvas').count()).toBe(4)
  await mine.page.getByRole('tab', { name: '我的' }).tap()
  await expect.poll(() => storedCharts(mine)).toHaveProperty('figures')
  // A canvas holds pixels and no text, so the numbers are checked in the data that the app has
  // stored.
  const { months, sums, output, customers } = (await storedCharts(mine)).figures
  expect(months).toHaveLength(6)
  expect(months.at(-1)).toBe(china.format(now()).slice(0, 7))

  const ofMonth = (records: Doc[], wanted: string) => records.filter((one) => monthOf(one) === wanted)
  const byMonth = (records: Doc[]) => months.map((one: string) => amounts(ofMonth(records, one)))
  const [sales, receipts, purchases, expenses] = await Promise.all(
    ['T_outProduct', 'T_inMoney', 'T_inProduct', 'T_outMoney'].map((tbname) => boss.find(tbname, { gid })),
  )
  // A record without `used` counts as open too, since `Number(undefined)` is NaN and so differs
  // from 1.
  const open = (records: Doc[]) => records.filter(({ used }) => Number(used) !== 1)
  const expected = {
    销售额: byMonth(sales!),
    收入: byMonth(receipts!),
    采购: byMonth(purchases!),
    未收: byMonth(open(sales!)),
    未付: byMonth(open(purchases!)),
    开支: byMonth(expenses!),
  }
  expect(sums).toEqual(expected)

  const [work, done, delivered, staff] = await Promise.all(
    ['T_work', 'T_workDetail', 'T_outDetail', 'T_staff'].map((tbname) => boss.find(tbname, { gid })),
  )
  // Finds the value of a piece of work by way of the deliveries: the `T_workDetail` rows with its
  // id as `sid` name lines of `T_outDetail`, and the amounts of those lines are added. `productId`
  // may be an object or a bare id, hence the fallback.
  const salesValueOf = ({ _id }: Doc) => {
    const deliveredIds = done!.filter(({ sid }) => sid === _id).map(({ productId }) => productId?._id ?? productId)
    return amounts(delivered!.filter((one) => deliveredIds.includes(one._id)))
  }
  for (const { name, data } of output) {
    const own = work!.filter(({ supplier_fid }) => staff!.find(({ _id }) => _id === supplier_fid)?.name === name)
    expect(data).toEqual(months.map((one: string) => total(ofMonth(own, one).map(salesValueOf))))
  }
  // Without this check an empty `output` would pass, since the loop above would then compare
  // nothing.
  expect(output).toHaveLength(2)
  // These sums run over all the sales found, not only those of the six months, and the largest
  // customer comes first.
  const names = [...new Set(sales!.map(({ supplier }) => supplier))]
  const bought = names.map((name) => ({ name, data: amounts(sales!.filter(({ supplier }) => supplier === name)) }))
  expect(customers).toEqual(bought.sort((one, other) => other.data - one.data))

  // a restarted app shows the stored figures at once, and the new ones a moment later
  await boss.store('T_outMoney', { amount: 7, supplier: '松针纸业' })
  const release = await holdRequests(mine.page, '**/fn/**')
  // Leaves the app completely first, so that the figure shown next cannot come from the memory of
  // the running page. As requests are held back, only the stored figures remain: without the 7
  // just spent.
  await mine.page.goto('about:blank')
  await mine.page.goto('/')
  const spent = Math.round(total(expected.开支))
  await expect.poll(() => valueOf(mine, '开支')).toBe(String(spent))
  release()
  await expect.poll(() => valueOf(mine, '开支')).toBe(String(spent + 7))
  expect(await valueOf(mine, '结余')).toBe(`${Math.round(total(expected.收入)) - spent - 7}元`)
})

test('the home tab of a company that has just been founded shows zeros, marked as demo data', async () => {
  const { mine } = office
  const id = await newCompany()
  await mine.page.goto('/')
  await mine.open(`${GROUP}/structure/List?id=${id}&back=1`)
  await mine.card('董事会').first().waitFor()
  await mine.page.getByRole('button', { name: '主页' }).tap()
  await mine.page.getByRole('tab', { name: 'VZ' }).tap()
  await mine.shown().getByText('青木工坊 演示数据').waitFor()
  expect(await valueOf(mine, '销售额')).toBe('0')
  expect(await valueOf(mine, '结余')).toBe('0元')
  await mine.shown().locator('.personal-strip').getByText('空空如也').waitFor()
  expect(mine.errors).toEqual([])
})

test('a dismissed worker who pulls the home tab down sees the figures of his other company', async () => {
  const { boss, clerk } = office
  const id = await boss.foundCompany('竹林工坊')
  const _id = await boss.store('T_staff', { gid: id, name: '罗惊蛰', name_fid: clerk.user._id, state: '1' })
  const his = await clerk.phone()
  await his.page.goto('/')
  await his.open(`${GROUP}/structure/List?id=${id}&back=1`)
  await his.card('董事会').first().waitFor()
  await his.page.getByRole('button', { name: '主页' }).tap()
  await his.page.getByRole('tab', { name: 'VZ' }).tap()
  const before = his.shown().getByText('竹林工坊 演示数据')
  await before.waitFor()
  // The staff record goes while the phone still shows this company, so the phone can learn of it
  // only by asking again.
  await boss.ask({ tbname: 'T_staff', M_action: 'ShanChu', matchObj: { _id, gid: id } })
  const pull = pullAndRead(his.page, () => before.count())
  await expect.poll(pull, { interval: 1000 }).toBe(0)
  // The old name could also vanish from a page that shows nothing at all, so the other company
  // must appear as well.
  await his.shown().getByText('纸鸢盒业').first().waitFor()
})

test('a user whose pay does not load is told so, and loads it by a tap', async () => {
  const { clerk } = office
  const phone = await clerk.phone()
  await phone.page.route('**/fn/getPredict', (route) => route.abort())
  await phone.page.goto('/')
  const retry = phone.shown().getByRole('button', { name: '加载失败，轻触重试' })
  await retry.waitFor()
  await phone.page.unroute('**/fn/getPredict')
  const pay = phone.shown().locator('.pay-card')
  // an app that has just started may load the tab once more by itself: then the button disappears before the tap
  await Promise.race([retry.tap(), pay.waitFor()])
  await pay.waitFor()
})

test.each([
  ['home tab', 'VZ'],
  ['workbench', '工作台'],
])('a user who returns to the app with the %s open sees how many debts are open now', async (_, tab) => {
  const { boss, mine } = office
  await mine.page.goto('/')
  await mine.page.getByRole('tab', { name: tab, exact: true }).tap()
  const tileOfDebts = mine.shown().locator('.menu-tile', { hasText: '应收汇总' }).first()
  const count = () => tileOfDebts.locator('.van-badge').textContent()
  // Counted on the server, because tests above and the other round of this test also leave debts
  // behind.
  const open = (await boss.find('T_outProduct', { gid, ...WAITING })).length
  await expect.poll(count).toBe(String(open))
  await pauseToRead()
  await boss.store('T_outProduct', { supplier: '云朵烘焙', amount: 60, dueAmount: 60 })
  // The page is never really hidden here: the bare event plays the part of the user's return.
  await mine.page.evaluate(`document.dispatchEvent(new Event('visibilitychange'))`)
  await expect.poll(count).toBe(String(open + 1))
})

test('if the network fails while a user switches to another company, the app counts that company’s open debts as soon as the network is back', async () => {
  const { page, tap, title, card, shown, says } = office.mine
  await newCompany()
  await page.goto('/')
  await page.getByRole('tab', { name: '工作台' }).tap()
  await tap('切换')
  await card('青木工坊').tap()
  await expect.poll(title).toBe('青木工坊')
  await tap('切换')
  await card('纸鸢盒业').waitFor()
  // Cut off only after the list of companies has loaded, so that the card can still be tapped and
  // the switch itself meets the failure.
  await page.route('**/fn/**', (route) => route.abort())
  await card('纸鸢盒业').tap()
  await expect.poll(title).toBe('纸鸢盒业')
  await says('加载失败')
  await page.unroute('**/fn/**')
  const tileOfDebts = shown().locator('.menu-tile', { hasText: '应收汇总' }).first()
  await expect.poll(() => tileOfDebts.locator('.van-badge').textContent()).toMatch(/^\d/)
})
