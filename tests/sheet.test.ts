/*
 * Drives the table pages in a real browser and compares what the sheet shows with the records on
 * the server. A test mostly stores records through `boss`, opens a table as `mine`, works on cells
 * through `edit`, `type` and `paste`, and then reads the records back or waits for a message. Rows
 * and fields count from zero, while the messages of the sheet count rows from one. The tests share
 * one office and run in order: records stay unless a test removes them, and the search for 礼盒 near
 * the end needs the products of an earlier test.
 */
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { nextFrames, holdRequests, loseAnswers } from './browser.ts'
import { compose } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'
import { useSheet } from './sheets.ts'

/**
 * `office.mine` can be replaced during the run, as the test of the restricted clerk does. The
 * helpers below therefore read it at each call instead of keeping the page in a constant.
 */
const office = useOffice({ clipboard: true })

const { cell, expectCell } = useSheet(office)

/** The first tap selects, the second one opens the keyboard. */
async function edit(row: number, field: number) {
  await cell(row, field).tap()
  await cell(row, field).tap()
}

/**
 * `fill` replaces the whole text of the field at once, so an old value needs no clearing. Tests
 * that depend on single keys or on Enter use the keyboard instead.
 */
async function type(row: number, field: number, text: string) {
  await edit(row, field)
  await office.mine.shown().locator('.sheet-bar textarea, .sheet-bar input').fill(text)
}

/**
 * Sends a paste event with its own data to the grid, so the system clipboard is not involved. Tabs
 * separate the columns and line breaks the rows. The text lands at the current selection, so a
 * cell must be tapped first. The call returns once the event is dispatched, perhaps before the
 * sheet has looked up names or rows, so callers wait for a cell or a message afterwards.
 */
const paste = (text: string) =>
  office.mine.shown().evaluate((page, pasted) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', pasted)
    page.querySelector('.sheet-grid')!.dispatchEvent(new ClipboardEvent('paste', { clipboardData }))
  }, text)

test('a shareholder who is saved twice is stored once, and a later save keeps what a colleague has changed', async () => {
  const { boss, mine } = office
  const holdings = () => boss.find('T_stock', { gid })
  const partner = await boss.store('T_groupBook', { nickname: '松针纸业' })
  await mine.open(`${GROUP}/stock/Table?id=${gid}&back=1`)

  const rows = mine.shown().locator('.sheet-holder')
  await cell(0, 0).waitFor()
  // wait until the rows are drawn: a user sees them before he scrolls
  await nextFrames(mine.page)
  // Moves the sheet 50 pixels sideways. At position 0 the later comparison would also pass if the
  // sheet had jumped back to its start, which is why `before` must be greater than 0.
  await rows.evaluate((element) => element.scrollTo(50, 0))
  await type(0, 0, '松')
  const place = () => rows.evaluate((element) => element.scrollLeft)
  const before = await place()
  expect(before).toBeGreaterThan(0)
  await expect.poll(() => mine.shown().locator('.sheet-items button').count()).toBe(1)
  await mine.tap('松针纸业')
  await expectCell(0, 0).toBe('松针纸业')
  // the choice has added a column, and the sheet has not moved
  await mine.shown().getByText('股东姓名FID').waitFor({ state: 'attached' })
  expect(await place()).toBe(before)
  await type(0, 5, '300')
  // the user saves while the sheet still computes the share
  await mine.tap('保存')
  const holding = { supplier: '松针纸业', supplier_fid: partner, fund_number: '300', investment_ratio: '1.0000' }
  // An array in `toMatchObject` must also have the same length, so a second record would fail
  // here. The share is 1.0000 because this is the only holding: 300 of 300.
  await expect.poll(holdings).toMatchObject([holding])
  // This second save has no check of its own. The poll after the next save still expects exactly
  // one record, with the same `_id`.
  await mine.tap('保存')

  const [{ _id }] = (await holdings()) as [{ _id: string }]
  // The colleague changes `names` on the server while the open sheet still holds the old row. The
  // next save must send 20 as the dividend without writing the old `names` back.
  await boss.change('T_stock', _id, { names: '原始股' })
  await type(0, 6, '20')
  await mine.tap('保存')
  await expect.poll(holdings).toMatchObject([{ _id, names: '原始股', dividend_number: '20' }])

  // The user reads why each row is refused, and the rows keep their texts. If a colleague has deleted the record of a
  // row, the user can remove the row from the sheet.
  await boss.remove('T_stock', _id)
  await type(0, 6, '30')
  // a space is no name
  await type(1, 0, ' ')
  await type(1, 1, '投资')
  await mine.tap('保存')
  await mine.says('第1行:记录已不存在\n第2行:股东姓名不能为空')
  await mine.page.getByRole('button', { name: '确定', exact: true }).tap()
  await expectCell(1, 1).toBe('投资')
  // A double click on the row number, once confirmed, takes the row out of the sheet. The row
  // below moves up, so 投资 goes from row 1 to row 0.
  await mine.shown().locator('[data-y="0"] .sheet-number').dblclick()
  await mine.page.getByRole('button', { name: '确定', exact: true }).tap()
  await expectCell(0, 1).toBe('投资')
  expect(mine.errors).toEqual([])
})

test('a user types addresses row by row, and is warned when he leaves the page without saving', async () => {
  const { boss, mine } = office
  const { page } = mine
  // Opening the start page first gives the browser history an entry to return to. The `goBack` at
  // the end of the test must arrive there.
  await page.goto('/')
  await mine.shown().waitFor()
  await mine.open(`/pages/tabbar/tabbar-5/address/Table?id=${boss.user._id}&back=1`)
  await edit(0, 0)
  // Enter moves from name to phone number to address. In the address it adds a line break instead,
  // so 二楼 ends up in the same cell: 示例街1号\n二楼.
  for (const word of ['林小雨', '13000000001', '示例街1号']) {
    await page.keyboard.type(word)
    await page.keyboard.press('Enter')
  }
  // on a phone, Enter begins another line in a long text
  await page.keyboard.type('二楼')
  // One tap is enough here, unlike in `edit`: the keyboard is already open and moves along to the
  // tapped cell.
  await cell(1, 0).tap()
  await page.keyboard.type('周立夏')
  await expectCell(1, 0).toBe('周立夏')

  const question = mine.dialog().getByText('还没有保存')
  const toOtherTab = () => page.evaluate(() => void (location.hash = '#/pages/tabbar/tabbar-3/tabbar-3'))
  // Four ways out of the page: its own back button, the home button, the browser's back, and a
  // changed hash. Continuing keeps the text unsaved, so the next way out must raise the question
  // again.
  for (const leave of [() => mine.tap('返回'), () => mine.tap('主页'), () => page.goBack(), toOtherTab]) {
    await leave()
    await question.waitFor()
    await page.getByRole('button', { name: '继续编辑' }).tap()
    await question.waitFor({ state: 'hidden' })
    await expectCell(1, 0).toBe('周立夏')
  }
  // browsers from before 2023 ask only if the event's `returnValue` is set
  await page.evaluate(() => void (BeforeUnloadEvent.prototype.preventDefault = () => {}))
  // With `runBeforeUnload`, `close` does not wait for the page to close, and the listener for the
  // dialog has to exist before the dialog appears. Dismissing it keeps the page open for the save
  // that follows.
  const [asked] = await Promise.all([page.waitForEvent('dialog'), page.close({ runBeforeUnload: true })])
  expect(asked.type()).toBe('beforeunload')
  await asked.dismiss()

  await mine.tap('保存')
  await mine.says('操作已完成！')
  // After a successful save the same step back must leave without a question. A dialog would hold
  // the route at the address table and the poll would fail.
  await page.goBack()
  await expect.poll(mine.route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  expect(await boss.find('T_address', { uid: boss.user._id })).toMatchObject([
    { recipient: '周立夏' },
    { recipient: '林小雨', phoneNumber: '13000000001', detaileDaddress: '示例街1号\n二楼' },
  ])
})

test('an unfinished word of the input method stays in its cell, whatever is touched next', async () => {
  const { boss, mine } = office
  const { page } = mine
  const names = ['白鹭印刷', '云朵纸业', '青石茶厂']
  for (const [n, nickname] of names.entries()) await boss.store('T_groupBook', { nickname, register_date: n + 1 })
  // The three contacts have the dates 1, 2 and 3, and the newest comes first, so they stand below
  // the contacts that were already there. `y` is the number of those older contacts: 青石茶厂 is in
  // row y, 云朵纸业 in y + 1 and 白鹭印刷 in y + 2.
  const y = (await boss.find('T_groupBook', { gid })).length - names.length
  // Waits until the field in the bar has the focus, because a composition started earlier would
  // have no field to go to.
  const begin = async (row: number, field: number, text: string) => {
    await edit(row, field)
    await page.locator('.sheet-bar :focus').waitFor()
    await compose(page, text)
  }
  await mine.open(`${GROUP}/groupBook/Table?id=${gid}&back=1`)
  await expectCell(y, 0).toBe('青石茶厂')
  const [name, fullName] = [0, 1]

  // The next four words are each interrupted differently: by a tap on another cell, a right click,
  // the back button and the save button. In each case the word must land in the cell where it was
  // begun.
  await begin(y, fullName, '甲')
  await cell(y + 1, fullName).tap()
  await expectCell(y, fullName).toBe('甲')
  await begin(y + 1, fullName, '乙')
  await cell(y + 2, name).click({ button: 'right' })
  await page.getByRole('button', { name: '取消' }).tap()
  await expectCell(y + 1, fullName).toBe('乙')
  await begin(y + 2, fullName, '丙')
  await mine.tap('返回')
  await page.getByRole('button', { name: '继续编辑' }).tap()
  await expectCell(y + 2, fullName).toBe('丙')
  // This cell already holds 乙. The new word is added behind it, which is why the stored name is
  // 乙丁.
  await begin(y + 1, fullName, '丁')
  await mine.tap('保存')
  await mine.says('操作已完成！')
  const stored = await boss.find('T_groupBook', { gid, nickname: { $in: names } })
  expect(stored.map(({ nickname, username }) => `${nickname}${username}`).sort()).toEqual([
    '云朵纸业乙丁',
    '白鹭印刷丙',
    '青石茶厂甲',
  ])

  await mine.open(`${GROUP}/stock/Table?id=${gid}&back=1`)
  await expect.poll(mine.route).toMatch(/stock/)
  await begin(0, 0, '青')
  // The chosen contact must replace the unfinished 青. The tap on the next row then ends the input,
  // and the leftover word may neither overwrite the choice nor slip into row 1.
  await mine.tap('青石茶厂')
  await expectCell(0, 0).toBe('青石茶厂')
  await cell(1, 0).tap()
  await expectCell(0, 0).toBe('青石茶厂')
  await expectCell(1, 0).toBe('')

  // the user opens the picker of another column before the word is finished
  await mine.open(`${GROUP}/finance/inMoney/Table?id=${gid}&back=1`)
  await expect.poll(mine.route).toMatch(/inMoney/)
  await begin(0, 4, '春')
  // The tap opens the picker of field 0 while 春 is still being composed in field 4. The picked
  // contact must go to field 0, and the word must stay in field 4.
  await cell(0, 0).tap()
  await mine.card('云朵纸业').tap()
  await expectCell(0, 0).toBe('云朵纸业')
  await expectCell(0, 4).toBe('春')
  expect(mine.errors).toEqual([])
})

test('a name that is dictated into a sheet loses its full stop: the contact is found, or added under the right name', async () => {
  const { boss, mine } = office
  const supplier_fid = await boss.store('T_groupBook', { nickname: '青禾木行' })
  const dictate = async (row: number, text: string) => {
    await edit(row, 0)
    await mine.page.locator('.sheet-bar :focus').waitFor()
    await compose(mine.page, '', text)
  }
  await mine.open(`${GROUP}/stock/Table?id=${gid}&back=1`)
  await expect.poll(mine.route).toMatch(/stock/)
  // The contact is stored without the full stop. A matching `supplier_fid` on the holding shows
  // that the sheet looked up the shortened name, and did not merely store a shortened text.
  await dictate(0, '青禾木行。')
  await mine.tap('保存')
  await expect.poll(() => boss.find('T_stock', { gid })).toMatchObject([{ supplier: '青禾木行', supplier_fid }])
  await dictate(1, '山前纸行。')
  await mine.page.locator('.is-adding').tap()
  await expect.poll(() => mine.input('nickname').inputValue()).toBe('山前纸行')
})

test('cells pasted from another program fill the visible columns, and the user reads which texts were refused', async () => {
  const { boss, mine } = office
  const payer = await boss.store('T_groupBook', { nickname: '小山茶铺' })
  const _id = await boss.store('T_inMoney', { supplier: '云朵纸业', type: '加工款', names: '冬茶', serialNumber: '1' })
  await mine.open(`${GROUP}/finance/inMoney/Table?id=${gid}&back=1`)
  await expectCell(0, 0).toBe('云朵纸业')
  await cell(0, 0).tap()
  // With the network cut, the sheet cannot tell whether the contact exists. It must name the
  // failed connection as the reason, unlike the later refusal of 没有的人, which gives none.
  await mine.page.route('**/fn/**', (route) => route.abort())
  await paste('小山茶铺')
  await mine.dialog().getByText('第1行 付款方：小山茶铺（连接失败）').waitFor()
  await mine.page.getByRole('button', { name: '确定', exact: true }).tap()
  await mine.page.unroute('**/fn/**')
  const more = '多余'.repeat(30)
  // Row 1 has a quoted amount with a currency sign and a thousands comma, which is stored as
  // 1234.50. Row 2 has an unknown payer, a text in a number column and an eleventh cell beyond the
  // last visible column. Row 3 is complete but would be a new receipt.
  await paste(
    `小山茶铺\t货款\t\t春茶\t\t\t"¥1,234.50"\r\n没有的人\t货款\t\t秋茶\t\t\tabc\t\t\t\t${more}\r\n小山茶铺\t货款\t\t秋茶`,
  )
  // The surplus text is 60 characters long, and the message shows just its beginning, followed by
  // an ellipsis.
  const refused = mine
    .dialog()
    .getByText(
      '第2行 没有列可填：多余多余多余多余多余多余多余多余… 第2行 付款方：没有的人 第2行 优惠额：abc（请输入数字）',
    )
  await refused.waitFor()
  await mine.page.getByRole('button', { name: '确定', exact: true }).tap()
  await mine.tap('保存')
  // a receipt needs lines, which the sheet does not have
  await mine.says('第2行:付款方不能为空\n第3行:表格中不能新增：金额由明细得出')
  // The receipt was stored without an amount, so the discount alone makes `dueAmount` -1234.5.
  const receipt = {
    supplier: '小山茶铺',
    supplier_fid: payer,
    type: '货款',
    names: '春茶',
    discount: '1234.50',
    dueAmount: -1234.5,
  }
  // The two refused rows do not hold up the first one: the existing receipt is updated, and no
  // other receipt is stored.
  expect(await boss.find('T_inMoney', { gid })).toMatchObject([{ _id, ...receipt }])

  // cells copied from the sheet include its hidden columns, and are pasted back with them
  await mine.page.getByRole('button', { name: '确定', exact: true }).tap()
  await cell(0, 0).hover()
  await mine.page.mouse.down()
  await cell(0, 4).hover()
  await mine.page.mouse.up()
  // The handler of the sheet must fill `clipboardData` during the dispatch, because the text is
  // read immediately afterwards.
  const copied = await mine.shown().evaluate((page) => {
    const clipboardData = new DataTransfer()
    page.querySelector('.sheet-grid')!.dispatchEvent(new ClipboardEvent('copy', { clipboardData }))
    return clipboardData.getData('text/plain')
  })
  await paste(copied.replace('春茶', '红茶'))
  // Field numbers include hidden columns. In the first paste 春茶 was the cell with index 3, and it
  // is field 4, because a hidden column lies before it. The copied text has that column too, so
  // here each cell must return to its own field. Filling visible columns only would shift 货款 out
  // of field 2.
  await expectCell(0, 4).toBe('红茶')
  await expectCell(0, 2).toBe('货款')
})

test('a column that the user hides stays in sight until he opens the sheet again, and takes pasted cells until then', async () => {
  const { boss, mine } = office
  await boss.store('T_groupBook', { nickname: '竹林茶铺' })
  const sheet = `${GROUP}/groupBook/Table?id=${gid}&back=1`
  await mine.open(sheet)
  await expectCell(0, 0).toBe('竹林茶铺')
  await mine.tap('显示配置')
  await mine.page.getByRole('switch', { name: '公司全称', exact: true }).tap()
  await mine.page.locator('.column-hide').getByRole('button', { name: '保存' }).tap()
  await mine.says('操作成功!')
  await cell(0, 0).tap()
  // The second text goes to the column that was just hidden. If the sheet already skipped it, the
  // full name would land in another field.
  await paste('竹林\t竹林茶铺有限公司')
  await expectCell(0, 0).toBe('竹林')
  await expectCell(0, 1).toBe('竹林茶铺有限公司')
  // The pasted texts were never saved, so the reload brings back the stored name 竹林茶铺, and now the
  // hidden column is gone.
  await mine.page.reload()
  await expectCell(0, 0).toBe('竹林茶铺')
  await cell(0, 1).waitFor({ state: 'detached' })
  // other tests see all columns again
  const settings = await boss.first('Table', { gid, tbname: 'T_groupBook' })
  await boss.remove('Table', settings!._id)
})

test('column settings, which all staff may read, do not contain the names of shareholders', async () => {
  const { boss, clerk, mine } = office
  const holding = await boss.store('T_stock', { supplier: '竹叶青' })
  await mine.open(`${GROUP}/stock/Table?id=${gid}&back=1`)
  await expectCell(0, 0).toBe('竹叶青')
  await mine.tap('显示配置')
  await mine.page.locator('.column-hide').getByRole('button', { name: '保存' }).tap()
  await mine.says('操作成功!')
  const settings = await clerk.first('Table', { gid, tbname: 'T_stock' })
  // This line also guards the next one: if the clerk could not read the settings, the missing name
  // would prove nothing.
  expect(JSON.stringify(settings)).toContain('股东姓名')
  expect(JSON.stringify(settings)).not.toContain('竹叶青')
  await boss.remove('Table', settings!._id)
  await boss.remove('T_stock', holding)
})

test('rows that a search hides are neither pasted over nor cleared', async () => {
  const { boss, mine } = office
  await mine.open(`/pages/tabbar/tabbar-5/address/Table?id=${boss.user._id}&back=1`)
  await cell(5, 0).tap()
  await paste('茶一\t\t一街\n纸铺\t\t二街\n茶二\t\t三街')
  await expectCell(7, 2).toBe('三街')
  await mine.shown().getByRole('searchbox').fill('茶')
  // The search keeps rows 5 and 7, which contain 茶, and hides row 6. The rows keep their numbers,
  // so two pasted lines from row 5 on must fill rows 5 and 7.
  await cell(6, 0).waitFor({ state: 'detached' })
  await cell(5, 2).tap()
  await paste('甲街\n乙街')
  await expectCell(7, 2).toBe('乙街')
  await cell(5, 0).hover()
  await mine.page.mouse.down()
  await cell(7, 0).hover()
  await mine.page.mouse.up()
  // The selection was dragged from row 5 to row 7 across the hidden row. Delete may clear the
  // visible two only, and the check follows once the search is emptied.
  await mine.page.keyboard.press('Delete')
  await expectCell(7, 0).toBe('')
  await mine.shown().getByRole('searchbox').fill('')
  await expectCell(6, 0).toBe('纸铺')
  await expectCell(6, 2).toBe('二街')
})

test('after a save without an answer the user can undo and correct a new row, and the server has only the corrected row', async () => {
  const { boss, mine } = office
  await mine.open(`${GROUP}/structure/Table?id=${gid}&back=1`)
  await expectCell(4, 0).toBe('人事部')
  await cell(5, 0).tap()
  await paste('设计部')
  await expectCell(5, 0).toBe('设计部')
  // From here the save reaches the server but its answer is lost, so the sheet cannot know whether
  // 设计部 was stored. That is why leaving the page warns 可能已经保存.
  const reconnect = await loseAnswers(mine.page, '**/fn/ZSGC')
  await mine.tap('保存')
  await mine.says('连接失败，请检查网络！')
  await mine.tap('返回')
  await mine.dialog().getByText('可能已经保存').waitFor()
  await mine.page.getByRole('button', { name: '继续编辑' }).tap()
  reconnect()
  await cell(4, 0).tap()
  await mine.page.keyboard.press('Control+z')
  await expectCell(5, 0).toBe('')
  await type(5, 0, '设计二部')
  await mine.tap('保存')
  await mine.says('操作已完成！')
  // The pattern matches both 设计部 and 设计二部. A single result shows that the record from the
  // unanswered save did not remain beside the corrected one.
  const departments = await boss.find('T_structure', { gid, structureName: { $regex: '设计' } })
  expect(departments.map(({ structureName }) => structureName)).toEqual(['设计二部'])
})

test('a user who types in a new row stays in it when more records load above it', async () => {
  const { boss, mine } = office
  await Promise.all(Array.from({ length: 60 }, (_, n) => boss.store('T_groupBook', { nickname: `客户${n}` })))
  // Holds back the requests for page 2 and later, and the next line those that ask for ids alone.
  // The sheet then knows its first 50 rows, and row 50 is the empty new row.
  const releaseRows = await holdRequests(mine.page, '**/fn/ZSGC', /"T_groupBook".*"page":[2-9]/)
  const releaseIds = await holdRequests(mine.page, '**/fn/ZSGC', /"T_groupBook".*"projectObj":{"_id":1}/)
  await mine.open(`${GROUP}/groupBook/Table?id=${gid}&back=1`)
  // the last two of the pasted cells belong to rows that have not loaded yet
  await cell(0, 1).tap()
  await paste(Array(52).fill('茶').join('\n'))
  await mine
    .shown()
    .locator('.sheet-holder')
    .evaluate((rows) => rows.scrollTo(0, rows.scrollHeight))
  await edit(50, 1)
  await mine.page.keyboard.type('新')
  releaseRows()
  // Once the held rows arrive, row 50 is a stored contact and the new row has moved down. The
  // remaining keys must follow it, so that 新 and 客户 form one cell.
  await expect.poll(() => cell(50, 0).textContent()).toContain('客户')
  await mine.page.keyboard.type('客户')
  await expect.poll(() => mine.shown().getByRole('gridcell', { name: '新客户' }).count()).toBe(1)
  // saving includes the pasted cells that still wait for their rows
  await mine.tap('保存')
  releaseIds()
  // The new row has a full name but no short name, so it is refused. The 52 pasted cells are
  // stored all the same, including the two whose rows came late.
  await mine.says('公司简称不能为空')
  await expect.poll(() => boss.find('T_groupBook', { gid, username: '茶' })).toHaveLength(52)
})

test('sorting, searching and exporting cover the whole table, however little of it is loaded', async () => {
  const { boss, mine } = office
  // 7 and 1200 have no common factor, so each price from 0 to 1199 occurs exactly once; n = 172
  // gives 1204 % 1200 = 4. Sorted upwards, row 90 must show 90, which a sort of the loaded rows
  // alone would not achieve.
  const contentObj = Array.from({ length: 1200 }, (_, n) => ({ gid, name: `礼盒${n}`, buyPrice: (n * 7) % 1200 }))
  await boss.ask({ tbname: 'T_Product', M_action: 'TianJia', contentObj })
  const all = await boss.ask({ tbname: 'T_Product', M_action: 'ChaXunCount', matchObj: { gid } })
  const releaseRows = await holdRequests(mine.page, '**/fn/ZSGC', /"T_Product".*"page":[2-9]/)
  const releaseIds = await holdRequests(mine.page, '**/fn/ZSGC', /"T_Product".*"projectObj":{"_id":1}/)
  await mine.open(`${GROUP}/production/takeStock/Table?id=${gid}&back=1`)
  await expectCell(0, 0).toMatch(/^礼盒/)

  // cells pasted over rows that do not load are not stored, and the user is told so
  await cell(0, 0).tap()
  await paste(Array(900).fill('茶').join('\n'))
  await mine.tap('保存')
  releaseRows()
  // The ids are released only after this tap, so the wait for the missing rows cannot finish
  // before the user stops it.
  await mine.page.getByRole('button', { name: '停止' }).tap()
  releaseIds()
  await mine.says('粘贴的内容没有填入')

  const price = 6
  await mine.shown().locator(`.sheet-title[data-x="${price}"]`).click({ button: 'right' })
  await mine.page.getByRole('button', { name: '升序' }).tap()
  await expectCell(0, price).toBe('0')
  await expectCell(9, price).toBe('9')

  const rows = mine.shown().locator('.sheet-holder')
  await rows.evaluate((element) => element.scrollTo(0, element.scrollHeight))
  // A row is 44 pixels high, so this height means more than 100 rows. Row 90 then begins at 90 *
  // 44 = 3960 pixels.
  await expect.poll(() => rows.evaluate(({ scrollHeight }) => scrollHeight)).toBeGreaterThan(100 * 44)
  await rows.evaluate((element) => element.scrollTo(0, 90 * 44))
  await expectCell(90, price).toBe('90')
  await rows.evaluate((element) => element.scrollTo(0, 0))

  await mine.shown().getByRole('searchbox').fill('礼盒119')
  const found = () => mine.shown().locator('[data-x="0"]', { hasText: '礼盒' }).allTextContents()
  // The names end at 礼盒1199, so the search has 11 hits: 礼盒119 and 礼盒1190 to 礼盒1199.
  await expect
    .poll(async () => (await found()).sort())
    .toEqual(['礼盒119', ...Array.from({ length: 10 }, (_, n) => `礼盒119${n}`)])
  await mine.shown().getByRole('searchbox').fill('')

  // Without a pattern the hold applies to every request to this address, so the export stays at
  // loading until it is stopped.
  const releaseExport = await holdRequests(mine.page, '**/fn/ZSGC')
  await mine.command('导出Excel')
  await mine.page.getByText('正在加载全部记录').waitFor()
  await mine.page.getByRole('button', { name: '停止' }).tap()
  releaseExport()
  await mine.page.getByText('正在加载全部记录').waitFor({ state: 'hidden' })

  const [file] = await Promise.all([mine.page.waitForEvent('download'), mine.command('导出Excel')])
  const written = await text(await file.createReadStream())
  // The exported file is an HTML table with one row per record and one for the titles. The total
  // comes from the server because the table may hold more than the 1200 new products.
  expect(written.match(/<tr>/g)).toHaveLength(1 + all.total!)
  expect(mine.errors).toEqual([])
})

test('scrolling a sheet to its end loads all records, also when a colleague deletes some meanwhile', async () => {
  const { boss, mine } = office
  const contentObj = Array.from({ length: 200 }, (_, n) => ({ gid, nickname: `伙伴${n + 100}` }))
  const { ids } = await boss.ask({ tbname: 'T_groupBook', M_action: 'TianJia', contentObj })
  await mine.open(`${GROUP}/groupBook/Table?id=${gid}&back=1`)
  const rows = mine.shown().locator('.sheet-holder')
  const shown = () => rows.evaluate(({ scrollHeight }) => Math.floor(scrollHeight / 44))
  await expect.poll(shown).toBeGreaterThan(100)
  // Removing records between two pages moves the later ones up. A sheet that simply asked for the
  // next page by position would skip some of them.
  const matchObj = { gid, _id: { $in: ids!.slice(-3) } }
  await boss.ask({ tbname: 'T_groupBook', M_action: 'ShanChu', matchObj })
  const toEnd = () => rows.evaluate((element) => element.scrollTo(0, element.scrollHeight))
  // Scrolls again at each attempt, because every loaded page moves the end further down.
  await expect.poll(() => toEnd().then(() => mine.button('没有更多数据了').isVisible())).toBe(true)
  await mine.shown().getByRole('searchbox').fill('伙伴19')
  const found = () => mine.shown().locator('[data-x="0"]', { hasText: '伙伴19' }).count()
  // The names run from 伙伴100 to 伙伴299, so 伙伴190 to 伙伴199 are ten hits. Fewer would mean a skipped
  // record, more a doubled one.
  await expect.poll(found).toBe(10)
})

test('a search that fails says so, and goes on when there is a network', async () => {
  const { mine } = office
  await mine.open(`${GROUP}/production/takeStock/Table?id=${gid}&back=1`)
  await expectCell(0, 0).toMatch(/^礼盒/)
  await mine.page.route('**/fn/**', (route) => route.abort())
  await mine.shown().getByRole('searchbox').fill('礼盒7')
  await mine.button('加载失败，点击重试').waitFor()
  await mine.page.unroute('**/fn/**')
  // Nobody taps the retry button: the sheet must repeat the search by itself once requests get
  // through.
  await expect.poll(() => mine.shown().locator('[data-x="0"]', { hasText: '礼盒777' }).count()).toBe(1)
})

test('a user can paste edited rows over the old ones, even over rows that the page has not loaded yet', async () => {
  const { boss, mine } = office
  const { page } = mine
  const start = Date.now()
  const contentObj = Array.from({ length: 1000 }, (_, n) => ({ gid, name: `茶${n}`, register_date: start + n }))
  await boss.ask({ tbname: 'T_Product', M_action: 'TianJia', contentObj })
  const count = async () => (await boss.ask({ tbname: 'T_Product', M_action: 'ChaXunCount', matchObj: { gid } })).total
  const before = await count()
  await mine.open(`${GROUP}/production/takeStock/Table?id=${gid}&back=1`)
  await expectCell(0, 0).toBe('茶999')
  await cell(0, 0).tap()
  // The newest record comes first in the sheet, so the reversed names have the order of its rows:
  // 茶999, 茶998 and so on.
  const names = contentObj.map(({ name }) => name).reverse()
  const list = names.slice(0, 300).map((name) => `${name}\t山前`)
  await page.route('**/fn/**', (route) => route.abort())
  await paste(list.join('\n'))
  await mine.says('加载失败！')
  await page.unroute('**/fn/**')
  // A paste that cannot load its rows must change nothing, not even the rows already in sight.
  await expectCell(0, 1).toBe('')
  // a row that a colleague adds meanwhile is not overwritten, and pasting twice adds nothing twice
  await boss.store('T_Product', { name: '新茶', register_date: start + 2000 })
  await Promise.all([paste(list.join('\n')), paste(list.join('\n'))])
  await expectCell(0, 1).toBe('山前')
  await mine.tap('保存')
  await mine.says('操作已完成！')
  // The one extra record is 新茶. Neither of the two simultaneous pastes may have added a row.
  expect(await count()).toBe(before! + 1)
  const changed = await boss.find('T_Product', { gid, brand: '山前' })
  expect(changed.map(({ name }) => name)).toEqual(names.slice(0, 300))

  // copying whole columns copies all records
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  const title = mine.shown().locator('.sheet-title[data-x="0"]')
  await title.tap()
  await title.click({ button: 'right' })
  await page.getByRole('button', { name: '复制...' }).tap()
  await mine.says('已复制')
  const copied = await page.evaluate(() => navigator.clipboard.readText())
  // The column also holds products of other tests, so the copy is reduced to the 1000 names of
  // this one before comparing.
  expect(
    copied
      .split('\n')
      .filter((name) => names.includes(name))
      .sort(),
  ).toEqual([...names].sort())
})

test('a pasted list longer than the table adds the new rows, and spares what a colleague has added meanwhile', async () => {
  const { boss, mine } = office
  const uid = boss.user._id
  const start = Date.now()
  const contentObj = Array.from({ length: 200 }, (_, n) => ({ recipient: `旧${n}`, register_date: start + n }))
  await boss.ask({ tbname: 'T_address', M_action: 'TianJia', contentObj })
  const count = async () => (await boss.ask({ tbname: 'T_address', M_action: 'ChaXunCount', matchObj: { uid } })).total!
  const before = await count()
  await mine.open(`/pages/tabbar/tabbar-5/address/Table?id=${uid}&back=1`)
  await expectCell(0, 0).toBe('旧199')
  await boss.ask({
    tbname: 'T_address',
    M_action: 'TianJia',
    contentObj: [{ recipient: '同事', register_date: start + 900 }],
  })
  await cell(0, 0).tap()
  // One line more than the table had when the sheet was opened: `before` rows are overwritten and
  // one is new. With the record of the colleague that makes before + 2.
  await paste(Array.from({ length: before + 1 }, (_, n) => `收件人${n}`).join('\n'))
  await expectCell(0, 0).toBe('收件人0')
  await mine.tap('保存')
  await mine.says('操作已完成！')
  expect(await count()).toBe(before + 2)
  expect(await boss.find('T_address', { uid, recipient: '同事' })).toHaveLength(1)
})

test('a user who deletes rows of a sheet is told to wait until they are gone, so that he does not delete the next ones', async () => {
  const { boss, mine } = office
  // A date about 28 hours ahead puts the three products above all the others, in rows 0 to 2.
  const register_date = Date.now() + 1e8
  const contentObj = ['甲罐', '乙罐', '丙罐'].map((name, n) => ({ gid, name, register_date: register_date - n }))
  await boss.ask({ tbname: 'T_Product', M_action: 'TianJia', contentObj })
  await mine.open(`${GROUP}/production/takeStock/Table?id=${gid}&back=1`)
  const number = (row: number) => mine.shown().locator(`[data-y="${row}"] .sheet-number`)
  await number(0).click()
  await number(1).click({ modifiers: ['Shift'] })
  await number(1).click({ button: 'right' })
  // Holding just the delete request keeps the rows in their unfinished state, where a hasty second
  // deletion would hit the rows that move up.
  const release = await holdRequests(mine.page, '**/fn/ZSGC', /"ShanChu"/)
  await mine.page.getByRole('button', { name: '删除选定的行' }).click()
  await mine.page.getByRole('button', { name: '确定', exact: true }).click()
  await mine.says('正在删除')
  release()
  await mine.says('删除成功!')
  await expectCell(0, 0).toBe('丙罐')
  expect(mine.errors).toEqual([])
})

test('a user who may only add records finds the existing ones locked, but can correct a new one after a lost answer', async () => {
  const { boss, clerk } = office
  const staffRecord = (await boss.first('T_staff', { gid, name_fid: clerk.user._id }))!
  const permission = [{ tbname: 'T_structure', permission: { look: true, add: true, edit: false, del: false } }]
  await boss.change('T_position', staffRecord.position_fid, { permission })
  await office.mine.close()
  // `cell`, `type` and `paste` work on `office.mine`, so the phone of the clerk has to take its
  // place there, not only in the local constant.
  const mine = (office.mine = await clerk.phone())
  const field = () => mine.shown().locator('.sheet-bar').getByRole('textbox')
  await mine.open(`${GROUP}/structure/Table?id=${gid}&back=1`)
  await expectCell(0, 0).not.toBe('')
  const name = (await cell(0, 0).textContent())!
  await edit(0, 0)
  await mine.shown().getByText('只能查看').waitFor()
  expect(await field().isEditable()).toBe(false)
  await paste('设计部')
  await mine.says('权限不足')
  await mine.page.keyboard.press('Delete')
  await expectCell(0, 0).toBe(name)
  await mine.shown().locator('[data-y="0"] .sheet-number').dblclick()
  await mine.says('权限不足')
  // The number of stored departments is also the index of the first empty row, since rows count
  // from zero.
  const newRow = (await boss.find('T_structure', { gid })).length
  await edit(newRow, 0)
  await expect.poll(() => field().isEditable()).toBe(true)
  expect(mine.errors).toEqual([])

  await field().fill('包装部')
  const reconnect = await loseAnswers(mine.page, '**/fn/ZSGC')
  await mine.tap('保存')
  await mine.says('连接失败，请检查网络！')
  reconnect()
  // The server may already have 包装部, and this user has no right to edit stored records. The
  // correction must still get through, and must not leave a second department.
  await type(newRow, 0, '包装一部')
  await mine.tap('保存')
  await mine.says('操作已完成！')
  const departments = await boss.find('T_structure', { gid, structureName: { $regex: '包装' } })
  expect(departments.map(({ structureName }) => structureName)).toEqual(['包装一部'])
})

test('a user who types faster than records load never writes into the wrong row', async () => {
  const { boss, mine } = office
  const start = Date.now() + 1e8
  const contentObj = Array.from({ length: 70 }, (_, n) => ({
    gid,
    name: `罐${n}`,
    existCount: 5,
    register_date: start - n,
  }))
  await boss.ask({ tbname: 'T_Product', M_action: 'TianJia', contentObj })
  // With page 2 held, the sheet ends at row 49, 罐49. The Enter after 12 therefore leads to a row
  // that is not there yet.
  const release = await holdRequests(mine.page, '**/fn/ZSGC', /"T_Product".*"page":2/)
  await mine.open(`${GROUP}/production/takeStock/Table?id=${gid}&back=1`)
  const count = 10
  await cell(0, 0).waitFor()
  await mine
    .shown()
    .locator('.sheet-holder')
    .evaluate((rows) => rows.scrollTo(0, rows.scrollHeight))
  await edit(49, count)
  const next = async (number: string) => {
    await mine.page.keyboard.type(number)
    await mine.page.keyboard.press('Enter')
  }
  await next('12')
  // the row below has not loaded yet, and so this number goes nowhere
  await next('13')
  release()
  // The label in the sheet names 罐50, so the waiting row has loaded and is the one being edited.
  await mine.shown().getByText('罐50　存量').waitFor()
  await next('14')
  await expectCell(49, count).toBe('12')
  await expectCell(50, count).toBe('14')
  // The untouched 5 shows that the Enter after 13 did not move on: otherwise 14 would have landed
  // here instead of in row 50.
  await expectCell(51, count).toBe('5')
  expect(mine.errors).toEqual([])
})
