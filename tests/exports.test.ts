/*
 * Follows a delivery and a list of goods out of the app: into a spreadsheet, onto a printer,
 * through a shared link, and into another company. A new customer, product and delivery are stored
 * before each test, and the tests find them through `customer` and `delivery`. Most steps are
 * taken on `office.mine`, while `office.boss` writes and reads records directly. Printing also
 * needs a terminal, which the test starts and stops itself, and sharing needs a second phone for
 * the visitor.
 */
import { buffer, text } from 'node:stream/consumers'
import type { Request } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { readSettings } from '#cloud/settings.ts'
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { startTerminal } from '../scripts/terminal/index.ts'
import { chooseFiles, phone } from './browser.ts'
import { tapTwice } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'

const DELIVERIES = `${GROUP}/production/outProduct`
const office = useOffice()
let delivery: string
let customer: string

beforeEach(async ({ task }) => {
  const { store } = office.boss
  // The id of the test makes the name unique, so a search for it finds this test's delivery and
  // not one that another test has stored.
  customer = `客户${task.id}`
  const partner = { nickname: customer, groupCode: 'KHDM1', telphone: '0755-1', city: '广东省', address: '示例街1号' }
  const supplier_fid = await store('T_groupBook', partner)
  // The purchase price of 77 occurs nowhere else in the delivery, so the test of the shared link
  // can look for this number to see whether the price leaks out.
  const goods = { name: '样品罐', brand: '白卡', color: '白', size: '10*10', height: '300', buyPrice: 77 }
  const productId = await store('T_Product', goods)
  // The amount fits the line stored below: 4 pieces at 3 make 12. The leading zeros of the number
  // get lost wherever it is treated as a numeral.
  const record = { supplier: customer, supplier_fid, names: '礼盒', type: '商品', outNumber: '000123', dueAmount: 12 }
  // The delivery comes before its line, because the line refers to it by `sid`.
  delivery = await store('T_outProduct', record)
  await store('T_outDetail', { sid: delivery, productId, quantity: 4, unitPrice: 3, unit: '个', amount: 12 })
})

test('a list becomes a spreadsheet with a row for each line, and document numbers keep their zeros', async () => {
  const { page, errors, open, titles, command, says } = office.mine
  await open(`${DELIVERIES}/List?id=${gid}&back=1`)
  await expect.poll(titles).not.toEqual([])
  // The wait starts before the command, or a quick download could be missed.
  const [file] = await Promise.all([page.waitForEvent('download'), command('导出Excel')])
  expect(file.suggestedFilename()).toMatch(/^商品出库记录\d{14}\(用wps打开\)\.xls$/)
  const table = await text(await file.createReadStream())
  // The file is an HTML table in spite of its ending. The piece before the first row tag is
  // dropped, so `rows[0]` holds the headings.
  const rows = table.split('<tr>').slice(1)
  const cells = rows.map((row) => [...row.matchAll(/<td[^>]*>([^<]*)</g)].map(([, text]) => text))
  expect(cells[0]!.slice(0, 3)).toEqual(['客户', '出库单号', '系列名称'])
  const own = cells.find(([name]) => name === customer)!
  expect(own).toEqual(expect.arrayContaining(['礼盒', '12', '样品罐', '白卡', '10*10', '个', '4', '3']))
  // the cell is marked as text: a spreadsheet would otherwise show the number 123
  expect(rows.find((row) => row.includes(customer))).toMatch(/mso-number-format:'\\@'"[^>]*>000123/)
  await says('导出成功')
  expect(errors).toEqual([])
})

test('the chosen printer prints a delivery note one time, even if its PC was off when the user sent the note', async () => {
  const { page, errors, open, shown, tap, card, title, says } = office.mine
  const printed: string[] = []
  // `note` takes the place of real printing: it keeps the text of each paper with the name of the
  // printer in front.
  const settings = { ...readSettings().administrator, address: office.server.address, name: '仓库 1', print: note }
  function note(paper: string, printer: string) {
    printed.push(`${printer} ${paper}`)
  }
  // Ends on the list where it began, so it can be called again at once. The double taps check that
  // an impatient user still gets one print.
  const print = async () => {
    await card(customer).tap()
    await shown().getByText('样品罐').waitFor()
    await tap('操作')
    await tapTwice(page.locator('.tool-drawer').getByText('打印'))
    await page.getByText('仓库 1 上的打印机（周小满）').waitFor()
    await tapTwice(page.getByRole('button', { name: '小票打印机' }))
    await says('打印请求已经发送')
    await expect.poll(title).toBe('商品出库记录')
  }
  const { boss } = office
  // The heading over the printers shows the name from this staff record, so it has to be stored
  // before the first print.
  await boss.store('T_staff', { name: '周小满', name_fid: boss.user._id, gid })
  let switchOff = await startTerminal(settings)
  await open(`${DELIVERIES}/List?id=${gid}&back=1`)
  await print()
  await expect.poll(() => printed).toHaveLength(1)
  expect(printed[0]).toMatch(/^小票打印机 商品出库/)
  // The last part is the whole line of goods: name, brand and colour run together, then size,
  // height, quantity, price, unit and amount.
  for (const part of ['流水单号：000123', '地址：广东省示例街1号', '样品罐白卡白 | 10*10 | 300 | 4 | 3 | 个 | 12'])
    expect(printed[0]).toContain(part)

  switchOff()
  await print()
  // The second note has been sent but no terminal is running, so the number of papers stays at
  // one. The terminal started next has to fetch the note by itself.
  expect(printed).toHaveLength(1)
  switchOff = await startTerminal(settings)
  await expect.poll(() => printed).toHaveLength(2)
  switchOff()
  const matchObj = { gid, printContent: { $regex: customer } }
  // Two calls of `print` with double taps have left two requests, not four.
  expect((await office.boss.ask({ tbname: 'T_print', M_action: 'ChaXunCount', matchObj })).total).toBe(2)
  expect(errors).toEqual([])
})

test('a user who is asked for a printer and presses the back key prints nothing, and comes back to the list', async () => {
  const { page, open, shown, title, command, card } = office.mine
  const printings = [{ printName: '小票打印机' }]
  const userID = office.boss.user._id
  // This record is enough for the app to offer a printer. No terminal runs for it.
  await office.boss.store('T_online', { userID, terminal: '仓库 2', platform: 'WINDOWS', printings, up_time: now() })
  await open(`${DELIVERIES}/List?id=${gid}&back=1`)
  await card(customer).tap()
  await shown().getByText('样品罐').waitFor()
  await command('打印')
  // Several terminals may offer a printer of this name, and a tap or wait on more than one match
  // would fail.
  const printer = page.getByRole('button', { name: '小票打印机' }).first()
  await printer.waitFor()
  await page.goBack()
  await expect.poll(title).toBe('商品出库记录')
  expect(await printer.isVisible()).toBe(false)
})

test('unsaved changes have to be saved before a record is printed, shared or exported', async () => {
  const { open, command, field, says } = office.mine
  await open(`${DELIVERIES}/Edit?_id=${delivery}&back=1`)
  await field('discount').locator('input').fill('1')
  // Each refusal leaves the form open and unsaved, so all three tools can be tried on the same
  // change. The message for 导出Excel says just 导出.
  for (const [tool, said] of Object.entries({ 打印: '打印', 分享: '分享', 导出Excel: '导出' })) {
    await command(tool)
    await says(`请先保存再${said}`)
  }
})

/** Runs in the page. Removes what browsers have learnt since 2021, because customers have old phones. */
function makeOld() {
  // The list has to stand inside the function: the browser gets only the function's source, and
  // constants of this module don't exist there.
  const learnt: [object, string[]][] = [
    [Array.prototype, ['at', 'findLast', 'findLastIndex', 'toReversed', 'toSorted', 'toSpliced', 'with']],
    [Object, ['groupBy', 'hasOwn']],
    [AbortSignal, ['any', 'timeout']],
    [globalThis, ['structuredClone']],
  ]
  for (const [on, names] of learnt) for (const name of names) Reflect.deleteProperty(on, name)
}

test('a visitor without an account can read a shared delivery until the link expires', async () => {
  const { page, errors, open, command, ...mine } = office.mine
  const productId = await office.boss.store('T_Product', { name: '火柴' })
  await office.boss.store('T_outDetail', { sid: delivery, productId, quantity: 1, unitPrice: 0, unit: '盒' })
  await open(`${DELIVERIES}/Edit?_id=${delivery}&back=1`)
  await mine.shown().getByText('样品罐').waitFor()
  // The id of the share is known only from the server's answer, so the wait for it begins before
  // the command that causes it.
  const [answer] = await Promise.all([
    page.waitForResponse((reply) => reply.request().postData()?.includes('"T_share"') ?? false),
    command('分享'),
  ])
  await page.locator('.poster img').waitFor()
  const { id } = (await answer.json()).data

  const visitor = await phone(office.server.address)
  // Runs anew at each load of the page and before the app's own scripts, so it also holds after
  // the reloads below.
  await visitor.page.addInitScript(makeOld)
  // True for one request at most. Requests without T_share leave `lost` false and pass. The first
  // one with it sets `lost` and is aborted, and from then on `!lost` is false, so the repeated
  // request gets through.
  const isFirst = (request: Request) => !lost && (lost = request.postData()?.includes('"T_share"') ?? false)
  let lost = false
  await visitor.page.route('**/fn/*', (route) => (isFirst(route.request()) ? route.abort() : route.continue()))
  await visitor.open(`${DELIVERIES}/Edit?shareId=${id}`)
  const shown = visitor.shown()
  // one request got lost, and the app has repeated it
  for (const part of ['样品罐', '白卡']) await shown.getByText(part).waitFor()
  // The aborted request must have left an error. `splice` also empties the list, so the check at
  // the end counts only what came later.
  expect(visitor.errors.splice(0)).not.toEqual([])
  // The number is the value of an input, which a search for text doesn't find.
  await expect
    .poll(() => shown.locator('input, textarea').evaluateAll((all: any[]) => all.map(({ value }) => value)))
    .toContain('000123')
  // The goods are already on the page at this point. Earlier, a count of zero would prove nothing.
  expect(await shown.getByText('77').count()).toBe(0)

  // the quantity stands below the name of the goods, not beside it
  const [name, quantity] = await Promise.all(['火柴', '数量'].map((text) => shown.getByText(text).last().boundingBox()))
  expect(quantity!.y).toBeGreaterThan(name!.y + 10)

  await visitor.tap('共 2 条')
  await shown.getByText('出库明细记录').waitFor()
  expect(await visitor.page.evaluate('said()')).not.toContain('不支持编辑')
  // phones restart an app that was in the background
  await visitor.page.reload()
  await shown.getByText('白卡').waitFor()
  await visitor.tap('返回')
  await shown.getByText('出库单号').waitFor()
  expect(await visitor.page.getByText('请先登陆').count()).toBe(0)

  await visitor.tap('操作')
  await expect.poll(() => visitor.page.locator('.tool-drawer button').allTextContents()).toEqual(['导出Excel'])

  // Moves the clock of the visitor's browser eight days ahead, while the server keeps the real
  // time. The app notices at the next load.
  await visitor.page.clock.install({ time: Date.now() + 8 * 24 * 3600_000 })
  await visitor.page.reload()
  await shown.getByText('分享已过期！').waitFor()
  expect([...errors, ...visitor.errors]).toEqual([])
})

test('a list of goods that one company exports is imported unchanged by another', async () => {
  const { boss, mine } = office
  // Values that a careless import would alter: read as numbers, 1.10 becomes 1.1 and 080 becomes
  // 80.
  const paper = {
    name: '牛皮纸',
    size: '1.10',
    height: '080',
    unit: '令',
    buyPrice: 80,
    unitPrice: 95.5,
    classify: '纸',
  }
  // The angle brackets in the brand would be taken for a tag if the export didn't escape them.
  const own = { isStatistics: '1', existCount: 12, brand: '双面<光>' }
  // These two differ only in colour, so an import that goes by name alone would lose one.
  for (const color of ['白', '棕']) await boss.store('T_Product', { ...paper, ...own, color })
  for (let at = 0; at < 12; at++) await boss.store('T_Product', { name: `纸箱${at}`, unit: '个', existCount: at })
  await mine.open(`${GROUP}/production/product/List?id=${gid}&back=1`)
  await mine.card('纸箱11').waitFor()
  const [file] = await Promise.all([mine.page.waitForEvent('download'), mine.command('导出Excel')])
  await mine.says('文件里有采购价，发给别人前请先删去')
  const list = {
    name: '商品.xls',
    mimeType: 'application/vnd.ms-excel',
    buffer: await buffer(await file.createReadStream()),
  }

  const groupname = '青木工坊'
  const other = await boss.foundCompany(groupname, { fullname: '青木木工坊' })
  await mine.page.goto('/')
  await mine.page.getByRole('tab', { name: '工作台' }).tap()
  // the app goes to a founder's new company by itself
  await expect.poll(mine.title).toBe(groupname)
  await mine.open(`${GROUP}/production/takeStock/List?id=${other}&back=1`)
  await chooseFiles(mine.page, () => mine.command('导入Excel'), list)
  await mine.says('操作完成')

  const fields = ['name', 'brand', 'size', 'height', 'color', 'unit', 'buyPrice', 'unitPrice', 'classify', 'existCount']
  // Makes one comparable string of a product. A missing value and a zero count as the same, so a
  // stock of 0 equals none, and `isStatistics` may be missing, text or a number.
  const told = (goods: Doc) => [...fields.map((field) => goods[field] || ''), Number(goods.isStatistics || 0)].join()
  // Order and repetition don't count. The same 样品罐 is stored before each test, so one company can
  // have it several times.
  const goodsOf = async (firm: string) => [...new Set((await boss.find('T_Product', { gid: firm })).map(told))].sort()
  expect(await goodsOf(other)).toEqual(await goodsOf(gid))
  expect(mine.errors).toEqual([])
})
