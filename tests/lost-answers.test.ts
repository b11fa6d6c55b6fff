/** A user saves, and the answer gets lost as he steps into a lift: what is stored, and what the app tells him. */
import { beforeAll, describe, expect, test } from 'vitest'
import type { Route } from 'playwright-core'
import type { Doc } from '#model/request.ts'
import { chooseFiles, holdRequests } from './browser.ts'
import { compose, pauseToRead, tapTwice } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'

/**
 * The server and its records last for the whole file, while the phone is new for each test. So
 * each test gives its records names of their own, and stock is compared with its value at the
 * start of the test, not with 100.
 */
const office = useOffice()

/**
 * These helpers look up `office.mine` at each call, because it is replaced before every test. A
 * value taken once at the top of the file would be undefined.
 */
const input = (id: string) => office.mine.input(id)
const finish = () => office.mine.finish()
const said = () => office.mine.page.locator('.van-toast').textContent()
const says = (text: string) => office.mine.says(text)
const dialog = () => office.mine.dialog()

/**
 * Cuts the network off at the next save. If this save still `arrives`, only its answer gets lost. Returns a function
 * that brings the network back.
 */
async function enterLift(arrives: boolean) {
  const { page } = office.mine
  let isInside = false
  // Until a request with a saveKey passes, everything goes through. That request closes the
  // network for itself and for all that follow. With `arrives`, `route.fetch` first lets the
  // server carry out the save, and the abort then withholds its answer from the page.
  const lift = async (route: Route) => {
    if (isInside) return route.abort()
    if (!route.request().postData()?.includes('"saveKey"')) return route.fallback()
    // Set before the fetch is awaited, so that requests sent while the server is still saving are
    // cut off too.
    isInside = true
    if (arrives) await route.fetch()
    await route.abort()
  }
  // Covers the app's start page and its calls to the server. Other paths, such as those of scripts
  // and uploaded files, stay reachable.
  const everything = (url: URL) => url.pathname === '/' || url.pathname.startsWith('/fn/')
  await page.route(everything, lift)
  // Names the same matcher and handler, so that only this route is taken away and requests held by
  // other routes stay held.
  return () => page.unroute(everything, lift)
}

let goods: string
beforeAll(async () => {
  const { store, user } = office.boss
  await store('T_groupBook', { nickname: '白鹭茶行', groupCode: 'BLCH0' })
  // One 礼盒 costs 2 and takes 1 from the stock. The expected `dueAmount` of 2 and the differences
  // in stock below rest on this.
  goods = await store('T_Product', { name: '礼盒', unit: '个', unitPrice: 2, isStatistics: '1', existCount: 100 })
  const position_fid = await store('T_position', { name: '店员' })
  await store('T_staff', { name: '韩梅', name_fid: user._id, jobNum: '9001', state: '1', position_fid })
})
const stock = async () => (await office.boss.first('T_Product', { _id: goods }))!.existCount

async function pickCustomer() {
  const { field, card } = office.mine
  await field('supplier').click()
  await card('白鹭茶行').click()
}

/**
 * Adds a line with one 礼盒, by a single tap on the plus of its stepper.
 */
async function pickLine() {
  const { card, tap } = office.mine
  await tap('增加明细')
  await card('礼盒').locator('.van-stepper__plus').click()
  await tap('确定')
}

/**
 * Starts from the home page, to which the tests expect to return when the form closes. `address`
 * ends in the bare name of its parameter: `finance/lendMoney/Edit?guId` becomes
 * `finance/lendMoney/Edit?guId=${gid}&back=1`.
 */
async function begin(address: string) {
  const { page, route, open } = office.mine
  await page.goto('/')
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  await open(`${GROUP}/${address}=${gid}&back=1`)
}

/**
 * The network trap has to be set before the save is sent. The expected message is the same whether
 * or not the save arrives, since the form cannot tell the two cases apart.
 */
async function loseAnswer(arrives = true) {
  const leaveLift = await enterLift(arrives)
  await finish()
  await says('没有收到答复，可能已经保存')
  return leaveLift
}

// The same five tests run for three forms. `name` is the field by which a test recognises its
// record, and `fill` enters what the form needs besides it: customer and line for a delivery,
// nothing for the others.
describe.each<[string, string, string, string, () => Promise<void>]>([
  ['a delivery', 'production/outProduct/Edit?id', 'T_outProduct', 'names', () => pickCustomer().then(pickLine)],
  ['a customer', 'groupBook/Edit?id', 'T_groupBook', 'nickname', async () => {}],
  ['a loan', 'finance/lendMoney/Edit?guId', 'T_lendMoney', 'cause', async () => {}],
])('%s is stored, but the answer gets lost', (what, address, tbname, name, fill) => {
  const open = () => office.mine.open(`${GROUP}/${address}=${gid}&back=1`)
  const stored = (text: string) => office.boss.find(tbname, { [name]: text })
  const fillIn = (text: string) => input(name).fill(text)

  // Leaves the form open and the network cut, with exactly one record on the server. The caller
  // decides what happens before it calls the returned function.
  async function saveInLift(text: string) {
    await begin(address)
    await fill()
    await fillIn(text)
    const leaveLift = await loseAnswer()
    expect(await said()).not.toContain('尚未保存')
    expect(await stored(text)).toHaveLength(1)
    return leaveLift
  }

  test('a user restarts the app after a lost answer: the form is empty, and the next save is another record', async () => {
    const before = await stock()
    const leaveLift = await saveInLift('山茶')
    // Leaves the app before the network returns, so the open form has no chance to learn what
    // became of its save. The next start has to find out.
    await office.mine.page.goto('about:blank')
    await leaveLift()
    await open()
    await says('之前的内容已经保存：')
    await expect.poll(() => input(name).inputValue()).toBe('')
    await fill()
    await fillIn('海棠')
    await finish()
    await expect.poll(() => stored('海棠')).toHaveLength(1)
    expect(await stored('山茶')).toHaveLength(1)
    // Two deliveries of one 礼盒 each: from 100 the stock goes to 98. Had the first save been
    // repeated, it would be 97.
    if (what === 'a delivery') expect(await stock()).toBe(before - 2)
  })

  test('a user leaves the form after a lost answer: he is not warned of a loss, and the next form is empty', async () => {
    const { page, tap, route } = office.mine
    const leaveLift = await saveInLift('丁香')
    await tap('返回')
    await dialog().getByText('可能已经保存').waitFor()
    expect(await dialog().textContent()).not.toContain('丢失')
    await page.getByRole('button', { name: '离开' }).tap()
    await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
    await leaveLift()
    await open()
    await says('之前的内容已经保存：')
    await expect.poll(() => input(name).inputValue()).toBe('')
    expect(await stored('丁香')).toHaveLength(1)
  })

  test('a colleague deletes the record after a lost answer: the user reads that it is not saved, and can save it again', async () => {
    const leaveLift = await saveInLift('紫藤')
    const { _id } = (await office.boss.first(tbname, { [name]: '紫藤' }))!
    // Deleted while the network is still cut, so that the app finds no stored record when it can
    // ask again. The single record at the end therefore comes from the second save.
    await office.boss.remove(tbname, _id)
    await leaveLift()
    await says('尚未保存，内容已保留')
    await finish()
    await says('操作已完成！')
    expect(await stored('紫藤')).toHaveLength(1)
  })

  test('a user corrects a record after a lost answer: the correction changes the stored record', async () => {
    const before = await stock()
    const leaveLift = await saveInLift('玉兰')
    // Changed before the network returns, so the form holds something newer than what was stored.
    await fillIn('杜鹃')
    await leaveLift()
    await says('之前的内容已经保存，后来的修改还没有保存')
    await finish()
    await says('操作已完成！')
    // None under the old name and one under the new: the stored record was changed, and no second
    // one was added. The stock falls by 1 and not by 2, so the correction does not take the goods
    // again.
    expect([(await stored('玉兰')).length, (await stored('杜鹃')).length]).toEqual([0, 1])
    if (what === 'a delivery') expect(await stock()).toBe(before - 1)
  })

  test('a user corrects a record after a lost answer, and restarts the app: the correction changes the stored record', async () => {
    const { page } = office.mine
    const leaveLift = await saveInLift('芍药')
    await fillIn('牡丹')
    await leaveLift()
    await page.reload()
    // After a restart the app asks in a dialog, where the open form in the test before shows a
    // message. Only 继续修改 brings the corrected text back into the form.
    await dialog().getByText('之前的内容已经保存，后来的修改还没有保存').waitFor()
    await page.getByRole('button', { name: '继续修改' }).tap()
    await expect.poll(() => input(name).inputValue()).toBe('牡丹')
    await finish()
    await says('操作已完成！')
    expect([(await stored('芍药')).length, (await stored('牡丹')).length]).toEqual([0, 1])
  })
})

test('a loan is stored, and the app ends before the answer comes: there is one request for approval, not two', async () => {
  const { page } = office.mine
  await begin('finance/lendMoney/Edit?guId')
  await input('cause').fill('进货')
  const leaveLift = await loseAnswer()
  await page.goto('about:blank')
  const { _id: productId } = (await office.boss.first('T_lendMoney', { cause: '进货' }))!
  // Requests for approval point to their loan by `productId`. They are counted before and after
  // the app finds its lost save again, to show that this adds none.
  const requests = () => office.boss.find('T_audit', { productId })
  expect(await requests()).toHaveLength(1)
  await leaveLift()
  await office.mine.open(`${GROUP}/finance/lendMoney/Edit?guId=${gid}&back=1`)
  await says('操作已完成！')
  expect(await requests()).toHaveLength(1)
})

test('a feedback letter is stored, but the answer gets lost: once there is a network again, the form closes with thanks', async () => {
  const { page, open, tap, route } = office.mine
  await page.goto('/')
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  await open('/pages/tabbar/tabbar-5/feedBack/feedBack?back=1&fkId=')
  await input('remarks').fill('字太小')
  const leaveLift = await enterLift(true)
  await tap('提交')
  await says('没有收到答复，可能已经保存')
  await leaveLift()
  await says('提交成功，感谢您的反馈！')
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  expect(await office.boss.find('T_feedBack', {})).toMatchObject([{ remarks: '字太小' }])
})

test('a user who corrects a delivery while answers get lost is not told that a colleague has changed it', async () => {
  await begin('production/outProduct/Edit?id')
  await pickCustomer()
  // Two rounds, because the second save already changes a stored record: 春茶 is stored first, then
  // 夏茶 over it, each with its answer lost. After each round the form holds 秋茶 and must still match
  // the record on the server, or the last save would be refused.
  for (const name of ['春茶', '夏茶']) {
    await input('names').fill(name)
    const leaveLift = await loseAnswer()
    await input('names').fill('秋茶')
    await leaveLift()
    await says('之前的内容已经保存，后来的修改还没有保存')
  }
  await pickLine()
  await finish()
  await says('操作已完成！')
  const names = (await office.boss.find('T_outProduct', {})).map((one) => one.names)
  // The table also holds deliveries of other tests, so only these three names count. A single 秋茶
  // shows that all three saves went to one record.
  expect(names.filter((name) => ['春茶', '夏茶', '秋茶'].includes(name))).toEqual(['秋茶'])
})

test('a user adds a customer while he enters a delivery: the customer is filled in although the answer got lost', async () => {
  const { field, button, route } = office.mine
  await begin('production/outProduct/Edit?id')
  await field('supplier').click()
  await button('去添加').tap()
  await input('nickname').fill('云朵烘焙')
  const leaveLift = await loseAnswer()
  // Nothing is tapped after this. The customer form has to learn that its save arrived, close, and
  // hand the new customer to the delivery beneath it.
  await leaveLift()
  await expect.poll(route).toBe('pages/tabbar/tabbar-5/group/production/outProduct/Edit')
  await expect.poll(() => input('supplier').inputValue()).toBe('云朵烘焙')
})

test('a save never reaches the server, and the user leaves the form: when he opens it again, his changes are there', async () => {
  const { page, tap, route } = office.mine
  const _id = await office.boss.store('T_groupBook', { nickname: '霜降布行', groupCode: 'SJBH0' })
  const open = () => office.mine.open(`${GROUP}/groupBook/Edit?_id=${_id}&back=1`)
  await page.goto('/')
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  await open()
  await input('address').fill('霜降街')
  // Here the request itself is lost, so the server still has the old record and the typed address
  // exists only on the device.
  const leaveLift = await loseAnswer(false)
  await tap('返回')
  await page.getByRole('button', { name: '离开' }).tap()
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  await leaveLift()
  await open()
  await says('已恢复上次没有保存的内容')
  expect(await input('address').inputValue()).toBe('霜降街')
})

async function beginLoan(cause: string) {
  await begin('finance/lendMoney/Edit?guId')
  await input('cause').fill(cause)
  return beginAsking()
}

/**
 * Saves the form, and loses the answer. After `leaveLift` the form asks the server whether the save has arrived. `asks`
 * waits for this question. The server gets it only after the test has called `answer`.
 */
async function beginAsking() {
  const { page } = office.mine
  // Must be in place before the network returns, or the question could slip through. Playwright
  // runs the newest route first, so the lift set up next still cuts off everything until
  // `leaveLift` removes it.
  const answer = await holdRequests(page, '**/fn/*', /"asks"/)
  const leaveLift = await loseAnswer()
  // `asks` is wrapped in an object on purpose: a promise returned directly from an async function
  // would be awaited with it, and the caller could not call `leaveLift` first.
  return { answer, leaveLift, asks: page.waitForRequest((request) => Boolean(request.postData()?.includes('"asks"'))) }
}

const loans = (causes: string[]) => office.boss.find('T_lendMoney', { cause: { $in: causes } })

test('a user saves a correction while the form still asks the server about the last save: one record is stored, with the correction', async () => {
  const { page, button, route } = office.mine
  const { answer, leaveLift, asks } = await beginLoan('水电')
  await leaveLift()
  await asks
  await input('cause').fill('水电费')
  // The double tap falls while the question is still held. The save has to wait for that answer,
  // and then be sent as a change to the stored loan; otherwise there would be two records.
  await tapTwice(button('保存'))
  await page.locator('.van-toast__loading').waitFor()
  answer()
  await says('操作已完成！')
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  expect(await loans(['水电', '水电费'])).toMatchObject([{ cause: '水电费' }])
})

test('a file that is added while the form asks about its last save does not replace the file saved before', async () => {
  const { page, tap, shown, open } = office.mine
  const { _id: supplier_fid } = (await office.boss.first('T_staff', { name: '韩梅' }))!
  const claim = { supplier: '韩梅', supplier_fid, type: '自定义', names: '打车', files: [] }
  const _id = await office.boss.store('T_declareMoney', claim)
  await page.goto('/')
  await open(`${GROUP}/finance/declareMoney/Edit?_id=${_id}&back=1`)
  const row = (name: string) => shown().locator('.files-row', { hasText: name })
  const attach = async (name: string) => {
    const file = { name, mimeType: 'text/plain', buffer: Buffer.from(name) }
    await chooseFiles(page, () => tap('上传文件'), [file])
  }
  await attach('去程.txt')
  await row('去程.txt').waitFor()
  const { answer, leaveLift, asks } = await beginAsking()
  await leaveLift()
  await asks
  // Held only from here on, since 去程.txt had to be uploaded before the save. The upload of 回程.txt
  // is thus still under way when the answer about the earlier save comes in.
  const release = await holdRequests(page, '**/files/**')
  await attach('回程.txt')
  answer()
  await says('后来的修改还没有保存')
  release()
  await says('《回程.txt》上传成功！')
  await row('回程.txt').waitFor()
  await finish()
  const names = async () => (await office.boss.first('T_declareMoney', { _id }))!.files.map(({ name }: Doc) => name)
  await expect.poll(names).toEqual(['去程.txt', '回程.txt'])
})

test('a user who goes back while his form asks about its save is warned at once, and again if it was not stored', async () => {
  const { page, route } = office.mine
  const { answer, leaveLift, asks } = await beginLoan('房租')
  const [{ _id }] = (await loans(['房租'])) as [{ _id: string }]
  // Removed before the question reaches the server, so the answer will be that nothing is stored.
  await office.boss.remove('T_lendMoney', _id)
  await leaveLift()
  await asks
  await page.goBack()
  await dialog().getByText('可能已经保存').waitFor()
  answer()
  await says('尚未保存')
  await page.getByRole('button', { name: '离开' }).tap()
  // The first dialog was opened when the save might still have arrived. Now that it is known to be
  // lost, leaving needs a second consent. Both dialogs have a button 离开, so the new text is
  // awaited before the second tap.
  await dialog().getByText('离开后会丢失').waitFor()
  await pauseToRead()
  await page.getByRole('button', { name: '离开' }).tap()
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
})

test('a late answer to a save does not close the form while its user is writing a word', async () => {
  const { page, route } = office.mine
  const { answer, leaveLift, asks } = await beginLoan('煤气')
  await leaveLift()
  await asks
  await input('cause').focus()
  // Puts the cursor behind 煤气, so that the word composed next makes it 煤气费.
  await page.keyboard.press('End')
  await compose(page, 'fei')
  // The clock is replaced before the answer is let through, so that a timer started by the answer
  // belongs to it and is run by `runFor` below.
  await page.clock.install()
  answer()
  await says('操作已完成！')
  // a form that closes after saving would be gone by now: this one stays, since he is still typing
  await page.clock.runFor(1000)
  await compose(page, '', '费')
  await finish()
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  expect(await loans(['煤气', '煤气费'])).toMatchObject([{ cause: '煤气费' }])
})

test('a late answer to a save does not close the form while its user is picking goods for it', async () => {
  const { tap, card, route } = office.mine
  await begin('production/outProduct/Edit?id')
  await pickCustomer()
  await input('names').fill('立秋')
  const { answer, leaveLift, asks } = await beginAsking()
  await leaveLift()
  await asks
  await tap('增加明细')
  await card('礼盒').locator('.van-stepper__plus').click()
  answer()
  await says('操作已完成！')
  await tap('确定')
  await finish()
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  const [{ _id: sid }, ...others] = (await office.boss.find('T_outProduct', { names: '立秋' })) as [{ _id: string }]
  // `others` must be empty, so there is one delivery of this name, and its one line is the 礼盒
  // picked while the answer came in.
  expect([others, await office.boss.find('T_outDetail', { sid })]).toMatchObject([[], [{ productId: goods }]])
})

/**
 * Two ways to the same form. `entry` is a function because the button exists only after `goTo` has
 * opened the page.
 */
const doors = {
  list: { address: 'outProduct/List', entry: () => office.mine.button('去添加') },
  menu: { address: 'menu', entry: () => office.mine.shown().getByText('添加商品出库') },
}
async function goTo(door: keyof typeof doors) {
  await office.mine.open(`${GROUP}/production/${doors[door].address}?id=${gid}&back=1`)
  if (door === 'menu') await office.mine.tap('商品出库的更多操作')
}

// Each way is once the first and once the second. The first case loses only the answer, the other
// loses the save itself.
test.each([
  ['list', 'menu', true],
  ['menu', 'list', false],
] as const)(
  'a user saves a delivery that he began from the %s, gets no answer, and opens the form again from the %s: the delivery is stored once (the first save arrived: %j)',
  async (first, next, arrives) => {
    const { page, tap, route, shown } = office.mine
    const names = `${first}后${next}`
    const before = await stock()
    const stored = () => office.boss.find('T_outProduct', { names })
    const isLeft = () => expect.poll(route).not.toContain('Edit')
    await page.goto('/')
    await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
    await goTo(first)
    await doors[first].entry().tap()
    await pickCustomer()
    await pickLine()
    await input('names').fill(names)

    const leaveLift = await enterLift(arrives)
    // Set after the lift and so run before it: the save waits here, and the user has left the form
    // by the time it is released.
    const releaseSave = await holdRequests(page, '**/fn/*', /"saveKey"/)
    await finish()
    await office.mine.stopWaiting()
    await tap('返回')
    await page.getByRole('button', { name: '离开' }).tap()
    await isLeft()
    releaseSave()
    await goTo(next)
    await doors[next].entry().tap()
    await shown().getByText('没有收到答复，可能已经保存').waitFor()

    // the network is back, and the user leaves the form while it asks the server whether the save has arrived
    const releaseQuestion = await holdRequests(page, '**/fn/*', /"asks"/)
    const asks = page.waitForRequest((request) => Boolean(request.postData()?.includes('"asks"')))
    await leaveLift()
    await asks
    await tap('返回')
    await isLeft()
    releaseQuestion()

    await doors[next].entry().tap()
    // If the save arrived, the form opens empty for a new delivery. If not, it comes back filled
    // in, and is saved below.
    await says(arrives ? '操作已完成！' : '已恢复上次没有保存的内容')
    await expect.poll(() => input('names').inputValue()).toBe(arrives ? '' : names)
    if (!arrives) {
      expect(await input('supplier').inputValue()).toBe('白鹭茶行')
      await finish()
      await expect.poll(async () => (await stored()).length).toBe(1)
    }
    // Both cases end alike: one delivery with one 礼盒 for 2, and one piece less in stock.
    expect(await stored()).toMatchObject([{ supplier: '白鹭茶行', dueAmount: 2 }])
    expect(await stock()).toBe(before - 1)
  },
)
