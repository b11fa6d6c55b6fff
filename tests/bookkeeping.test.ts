/*
 * Works through the app's sheets, date wheels and forms with keys, mouse and clipboard, then
 * compares the records on the server with what was entered. The tests share one company and
 * `office.mine`, the user's current device, which `moveToPC` or the last test replaces by a PC.
 * Goods are added through the boss's session, edited on the page, saved, and read back through the
 * same session. Each test finds its own records by a name, brand or class that the others don't
 * use.
 */
import { expect, test } from 'vitest'
import { readSettings } from '#cloud/settings.ts'
import { pc, phone } from './browser.ts'
import { pauseToRead } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'
import { useKeys, useSheet } from './sheets.ts'

const office = useOffice({ clipboard: true })

const { administrator } = readSettings()

/** Each test dates its goods later than the test before it, since lists show the newest goods first. */
const firstDate = Date.now() - 4e6

/**
 * These helpers get `office` rather than its phone, since `office.mine` is replaced later and a
 * phone taken here would be closed by then.
 */
const { cell, expectCell } = useSheet(office)
const { press, type } = useKeys(office)
/**
 * Builds the text that spreadsheets put on the clipboard: tabs between cells, line breaks between
 * rows. The page needs leave to use the clipboard.
 */
const copy = (lines: unknown[][]) =>
  office.mine.page.evaluate(
    (text) => navigator.clipboard.writeText(text),
    lines.map((line) => line.join('\t')).join('\r\n'),
  )

/**
 * Call this before taking `mine` out of `office`, or the test holds the closed phone. The new
 * device has a browser context of its own, so the clipboard permissions must be granted again.
 */
async function moveToPC() {
  await office.mine.close()
  office.mine = await office.boss.phone(pc)
  await office.mine.page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
}

test('a user pastes customers from another program, is told which cells do not fit, and closes this message by Enter', async () => {
  await moveToPC()
  const { boss, mine } = office
  // Names are unique, telephone numbers are not: cut to 11 digits, number 119 gets 13000000011,
  // the same as number 11. The birthdays are midnights in UTC, one day apart.
  const customers = Array.from({ length: 120 }, (_, n) => ({
    nickname: `客户${n}`,
    username: `客户${n}贸易有限公司`,
    birthday: Date.parse('2015-03-08') + n * 86_400_000,
    liaisons: [{ name: n % 2 ? '周立夏' : 'Ann Lee', position: '', sex: '', telphone: '', QQ: '' }],
    telphone: `130000000${String(n).padStart(2, '0')}`.slice(0, 11),
    city: '广东省深圳市',
    address: `示例街${n}号`,
  }))
  // ISO text is in UTC like the birthdays, so the day doesn't shift with the time zone of the
  // machine.
  const day = (time: number) => new Date(time).toISOString().slice(0, 10)
  const lines = customers.map((one) => {
    const { nickname, username, birthday, liaisons, telphone, city, address } = one
    // The order is that of the sheet's columns. The empty text fills a column that the test leaves
    // blank, which puts the address at index 7.
    return [nickname, username, '', day(birthday), liaisons[0]!.name, telphone, city, address]
  })
  // This name is refused, so the paste leaves one cell to be corrected by hand.
  lines[7]![0] = '山'
  const y = (await boss.find('T_groupBook', { gid })).length
  await mine.open(`${GROUP}/groupBook/Table?id=${gid}&back=1`)
  const paste = async (field: number, cells: unknown[][], refused: string) => {
    await copy(cells)
    await cell(y, field).click()
    await press('Control+v')
    await mine.says(refused)
    // Enter may be pressed only once the message has the focus; before that the key would go
    // elsewhere.
    await expect.poll(() => mine.page.locator('.van-dialog:focus').count()).toBe(1)
    await press('Enter')
    await mine.dialog().waitFor({ state: 'hidden' })
  }
  await paste(0, lines, `第${y + 8}行 公司简称：山`)
  const addressColumn = 7
  // The first value repeats what the cell already holds. The second lands one column further
  // right, in the delivery method, and is refused.
  await paste(addressColumn, [[customers[0]!.address, '空运']], '送货方式：空运')
  await cell(y + 7, 0).click()
  await type('客户7')
  await press('Enter')
  await mine.button('保存').click()
  await mine.says('操作已完成！')
  const stored = await boss.find('T_groupBook', { gid, nickname: { $regex: '客户' } })
  const seen = stored.map((one) => Object.fromEntries(Object.keys(customers[0]!).map((id) => [id, one[id]])))
  // Both lists are sorted by the same comparison, so the order in which the server returns the
  // records doesn't matter.
  const byName = (a: { nickname?: unknown }, b: { nickname?: unknown }) =>
    String(a.nickname) < String(b.nickname) ? -1 : 1
  expect(seen.sort(byName)).toEqual([...customers].sort(byName))

  // The user pastes stored customers again, and three new rows below them. Two of the new rows are the same.
  // The app saves all these rows with only a few requests.
  const asked: string[] = []
  mine.page.on('request', (request) => void (/TianJia/.test(request.postData() ?? '') && asked.push(request.url())))
  const more = ['新客户甲', '新客户乙', '新客户乙'].map((name) => [name, ...lines[0]!.slice(1)])
  await copy([...lines.slice(8), ...more])
  await cell(y + 7, 0).click()
  // From the end of the sheet these keys lead to the first column of the free row below the last
  // customer, index y + 120.
  await press('Control+End', 'Home', 'ArrowDown', 'Control+v')
  await expectCell(y + 120, 0).toBe('客户8')
  await mine.button('保存').click()
  await mine.says(`第${y + 121}行:公司简称 客户8 已存在，不能重复\n第${y + 122}行:公司简称 客户9 已存在`)
  // The second of the two equal names is the last pasted row: index y + 120 + 114, shown as row y
  // + 235. Its twin one row above is saved, hence two new records below.
  await mine.says(`第${y + 235}行:公司简称 新客户乙 已存在`)
  expect(asked.length).toBeLessThan(5)
  expect(await boss.find('T_groupBook', { gid, nickname: { $regex: '新客户' } })).toHaveLength(2)
})

test('a user types prices row by row, and pastes one value into all marked cells', async () => {
  await moveToPC()
  const { boss, mine } = office
  const names = Array.from({ length: 12 }, (_, n) => `纸盒${n}`)
  // Lists show the newest first, so taking off n ms puts article n in row n.
  const contentObj = names.map((name, n) => ({
    gid,
    name,
    unit: '张',
    unitPrice: 1,
    register_date: firstDate + 1e6 - n,
  }))
  await boss.ask({ tbname: 'T_Product', M_action: 'TianJia', contentObj })
  await mine.open(`${GROUP}/production/takeStock/Table?id=${gid}&back=1`)
  const [unit, price] = [5, 7]
  await cell(0, price).click()
  // Enter also moves the selection down, so one click is enough for the whole column.
  for (const n of names.keys()) {
    await type(`${n}.5`)
    await press('Enter')
  }
  await cell(0, unit).click()
  await type('个')
  // Enter has moved on to row 1; the arrow goes back to row 0 to copy its value.
  await press('Enter', 'ArrowUp', 'Control+c')
  await cell(1, unit).click()
  await cell(10, unit).click({ modifiers: ['Shift'] })
  const units = () => Promise.all(names.map((_, n) => cell(n, unit).textContent()))
  // Rows 1 to 10 are marked and row 0 was typed, so only row 11 keeps its old unit.
  const filled = names.map((_, n) => (n < 11 ? '个' : '张'))
  await press('Control+v')
  await expect.poll(units).toEqual(filled)
  await press('Control+z')
  // A single undo takes back the paste in all ten cells, but not the unit typed into row 0 before
  // it.
  await expect.poll(units).toEqual(names.map((_, n) => (n ? '张' : '个')))
  await press('Control+y')
  await expect.poll(units).toEqual(filled)

  // these keys open the app's search: the browser's own would find only the rows near the screen
  await press('Control+f')
  await type('纸盒11')
  // The wait shows that the search has taken effect. Rows keep their index while others are
  // hidden, so the article found is still row 11.
  await expect.poll(() => cell(0, 0).count()).toBe(0)
  await cell(11, unit).click()
  await type('箱')
  await press('Tab')
  await mine.button('保存').click()
  await mine.says('操作已完成！')
  const stored = await boss.find('T_Product', { gid, name: { $regex: '纸盒' } })
  // The prices and units of rows that the search had hidden must be saved too.
  expect(stored.map(({ name, unit, unitPrice }) => [name, unit, unitPrice])).toEqual(
    names.map((name, n) => [name, n < 11 ? '个' : '箱', `${n}.5`]),
  )
  expect(mine.errors).toEqual([])
})

test('after eighty random edits the server has stored exactly what the user entered', async () => {
  await moveToPC()
  const { boss, mine } = office
  const fields = ['name', 'brand', 'size', 'height', 'color', 'unit', 'buyPrice', 'unitPrice']
  // `paper` is the test's own copy of the sheet, one array per row in the order of `fields`. Each
  // act changes it as the app should change the sheet.
  let paper = Array.from({ length: 10 }, (_, n) => [`茶杯${n}`, '素', '1*1', '250', '白', '只', '1', '2'])
  const contentObj = paper.map((row, n) => ({
    ...Object.fromEntries(fields.map((id, x) => [id, row[x]])),
    gid,
    classify: '杯',
    register_date: firstDate + 15e5 - n,
  }))
  await boss.ask({ tbname: 'T_Product', M_action: 'TianJia', contentObj })
  await mine.open(`${GROUP}/production/takeStock/Table?id=${gid}&back=1`)
  await expectCell(0, 0).toBe('茶杯0')

  // the edits are random, but the same in each run
  let seed = 7
  // Each call multiplies the seed and takes the remainder by a prime, so the seed never becomes 0,
  // and the products stay small enough to be exact. From 7 the first seed is 117649; its remainder
  // by the seven acts is 0, so the run starts with the first act. The next seed, 1977326743, makes
  // that act type 644.
  const any = (end: number) => (seed = (seed * 16_807) % 2_147_483_647) % end
  let [y, x] = [0, 1]
  const select = async () => {
    // a second click on the same cell would edit it
    await cell(y, 0).click()
    await cell(y, x).click()
  }
  // Column 0 is left out, so the names stay as they are and `select` can always click there first.
  const goAnywhere = () => {
    ;[y, x] = [any(paper.length), 1 + any(fields.length - 1)]
    return select()
  }
  const before: string[][][] = []
  // Keeps the old sheet as one undo step, then replaces column x in rows y to `upTo`. `with`
  // copies the row, so the kept sheets don't change. It must run before y or x moves on.
  const write = (text: string, upTo = y) => {
    before.push(paper)
    paper = paper.map((row, at) => (at >= y && at <= upTo ? row.with(x, text) : row))
  }
  const acts = [
    async () => {
      const text = `${any(900) + 1}`
      write(text)
      await type(text)
      await press('Enter')
      // Enter moves the selection down and Tab moves it right; y and x follow. They may run one
      // past the edge, which the main loop puts right.
      y++
    },
    async () => {
      // dictated text arrives without a key press
      const text = `${any(900) + 1}.5`
      write(text)
      await mine.page.keyboard.insertText(text)
      await press('Tab')
      x++
    },
    async () => {
      await type('8')
      // Escape drops the entry, so `paper` stays the same and no undo step is noted.
      await press('Escape')
    },
    async () => {
      write('')
      await press('Delete')
    },
    async () => {
      write('66')
      await copy([['66']])
      await press('Control+v')
    },
    async () => {
      // At most four rows are filled, fewer near the end: from y = 8 of 10 rows, `upTo` is 9, and
      // one press marks two cells.
      const upTo = Math.min(y + 3, paper.length - 1)
      write('77', upTo)
      await copy([['77']])
      for (let at = y; at < upTo; at++) await press('Shift+ArrowDown')
      await press('Control+v')
      // Back to a single cell, or the next act would work on the whole marked range.
      await select()
    },
    async () => {
      // With nothing left to undo, the sheet is expected to stay as it is.
      paper = before.pop() ?? paper
      await press('Control+z')
      await select()
    },
  ]
  await select()
  for (let step = 0; step < 80; step++) {
    await acts[any(acts.length)]!()
    // A new cell is chosen when the selection has left the sheet, and otherwise in about one step
    // of four.
    if (y === paper.length || x === fields.length || !any(4)) await goAnywhere()
  }
  await mine.button('保存').click()
  await mine.says('操作已完成！')
  const stored = await boss.find('T_Product', { gid, classify: '杯' })
  // An emptied field may be missing and a number may come back as such, so both sides are compared
  // as text.
  expect(stored.map((one) => fields.map((id) => String(one[id] ?? '')))).toEqual(paper)
  expect(mine.errors).toEqual([])
})

test('a user counts sixty articles with nothing but the keyboard of his phone', async () => {
  const { boss, mine } = office
  const goods = Array.from({ length: 60 }, (_, n) => ({ name: `电器${n}`, brand: '样品', existCount: n, buyPrice: 5 }))
  const contentObj = goods.map((one, n) => ({ gid, ...one, register_date: firstDate + 2e6 - n }))
  await boss.ask({ tbname: 'T_Product', M_action: 'TianJia', contentObj })
  // The counts run from 100 to 513. They need three digits, because the composition below puts the
  // cursor after the third.
  const counted = goods.map((one, n) => ({ ...one, existCount: String(100 + n * 7) }))
  await mine.open(`${GROUP}/production/takeStock/Table?id=${gid}&back=1`)
  await expectCell(0, 0).toBe('电器0')
  // Playwright's keyboard can't leave a word unfinished, so the test speaks to Chromium directly.
  const keyboard = await mine.page.context().newCDPSession(mine.page)
  const count = 10
  await cell(0, count).tap()
  // The first tap selects the cell, the second starts editing.
  await cell(0, count).tap()
  for (const [n, { existCount }] of counted.entries()) {
    // some screen keyboards leave a word unfinished until the next key, others send finished text without a key press
    if (n % 2) await keyboard.send('Input.imeSetComposition', { text: existCount, selectionStart: 3, selectionEnd: 3 })
    else await mine.page.keyboard.insertText(existCount)
    // Enter must finish the entry, also a word still being composed, and go on to the next row.
    await mine.page.keyboard.press('Enter')
  }
  await mine.tap('保存')
  await mine.says('操作已完成！')
  const stored = await boss.find('T_Product', { gid, brand: '样品' })
  const seen = stored.map(({ name, brand, existCount, buyPrice }) => ({ name, brand, existCount, buyPrice }))
  expect(seen).toEqual(counted)
  expect(mine.errors).toEqual([])
})

test('a user at a PC types a date, and turns the wheels of the date picker with the mouse', async () => {
  await moveToPC()
  const { page, open, field } = office.mine
  await open(`${GROUP}/personnel/holiday/Edit?id=${gid}&back=1`)
  const start = field('startDate').getByRole('button', { name: /^开始时间/ })
  const wheels = page.locator('.van-popup:visible .van-picker-column')
  const turned = async () => (await wheels.locator('.van-picker-column__item--selected').allTextContents()).join(' ')
  await start.click()
  // Typing has to wait until a wheel has the focus, or the first digits would be lost.
  await expect.poll(() => wheels.locator(':focus').count()).toBe(1)
  await type('2027-2-15 8:30')
  await expect.poll(turned).toBe('2027 02 15 08 30')
  await wheels.nth(3).hover()
  // One notch of the mouse wheel moves the hour on by one, from 08 to 09.
  await page.mouse.wheel(0, 100)
  await expect.poll(turned).toBe('2027 02 15 09 30')
  const { x, y, width, height } = (await wheels.nth(4).boundingBox())!
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  // Dragging down goes back to earlier values: 88 pixels are two items of 44, so 30 becomes 28.
  await page.mouse.move(x + width / 2, y + height / 2 + 88, { steps: 4 })
  // a wheel that still moves when it is let go would run on
  await page.waitForTimeout(400)
  await page.mouse.up()
  await expect.poll(turned).toBe('2027 02 15 09 28')
  await press('Enter')
  await expect.poll(() => start.textContent()).toContain('2027-02-15 09:28')

  await start.click()
  await expect.poll(() => wheels.locator(':focus').count()).toBe(1)
  await type('2027-2-30 7:45')
  // February 2027 has 28 days, so the typed 30 falls back to 28 and the user is told.
  await expect.poll(turned).toBe('2027 02 28 07 45')
  await office.mine.says('没有30，改为28')
})

test('a user at a PC books deliveries, deletes one, and marks those of a customer as paid', async () => {
  const { boss } = office
  await office.mine.close()
  // The empty token leaves the user signed out, and `undefined` keeps the default browser, so that
  // `pc` can be passed as the device.
  const mine = (office.mine = await phone(office.server.address, '', undefined, pc))
  const { page, shown, button, card, field, route } = mine
  const customers = ['木棉文具', '云朵烘焙', '橙子玩具']
  for (const nickname of customers) await boss.store('T_groupBook', { nickname, groupCode: nickname })
  await boss.store('T_Product', { name: '礼盒', unitPrice: 10, isStatistics: '0', register_date: firstDate + 3e6 })
  await mine.open('/pages/tabbar/tabbar-5/login/login')
  await shown().getByPlaceholder('请输入手机').click()
  await type(administrator.username)
  await press('Tab')
  await type(administrator.password)
  await press('Enter')
  await mine.says('登录成功')

  const save = async () => {
    await button('保存').last().click()
    // The form closes only after saving. Opening the next address sooner could cut the save short.
    await expect.poll(route).not.toContain('/Edit')
  }

  // Quantities run from 2 to 7, and every second delivery has a discount of 0.5. Each customer
  // gets two deliveries.
  const paper = Array.from({ length: 6 }, (_, n) => ({
    supplier: customers[n % 3]!,
    names: `第${n + 1}批`,
    quantity: n + 2,
    discount: n % 2 ? 0.5 : 0,
  }))
  for (const { supplier, names, quantity, discount } of paper) {
    await mine.open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
    await field('supplier').click()
    await pauseToRead()
    await card(supplier).click()
    await button('增加明细').click()
    await shown().getByRole('textbox', { name: '礼盒 数量' }).click()
    // Selects what the field already holds, so that typing replaces it.
    await press('Control+a')
    await type(String(quantity))
    await button('确定').click()
    await field('discount').getByRole('textbox').click()
    await press('Control+a')
    await type(String(discount))
    await field('names').getByRole('textbox').click()
    await type(names)
    await save()
  }
  await mine.open(`${GROUP}/production/outProduct/List?id=${gid}&back=1`)
  await card('第6批').click({ button: 'right' })
  await button('操作').click()
  await page.getByRole('button', { name: '删除选中' }).click()
  await mine.dialog().getByRole('button', { name: '确定' }).click()
  await expect.poll(() => card('第6批').count()).toBe(0)
  paper.pop()
  const stored = await boss.find('T_outProduct', { gid })
  const lines = await boss.find('T_outDetail', { gid })
  const seen = stored.map(({ _id, supplier, names, discount, dueAmount }) => {
    const own = lines.filter(({ sid }) => sid === _id).map(({ quantity }) => Number(quantity))
    return { supplier, names, quantity: own[0], discount: Number(discount), due: dueAmount, lines: own.length }
  })
  // The server returns the newest delivery first, `paper` starts with the oldest. An article costs
  // 10, so the second delivery is due 3 * 10 - 0.5 = 29.5.
  expect(seen.reverse()).toEqual(paper.map((one) => ({ ...one, due: one.quantity * 10 - one.discount, lines: 1 })))

  await mine.open(`${GROUP}/finance/inMoney/ListNoEnd?NoEndId=${gid}&back=1`)
  await expect.poll(route).toContain('ListNoEnd')
  // Playwright refuses to click if several cards match, so the customer's two open deliveries must
  // appear here as one card.
  await shown().locator('.record-card.is-normal', { hasText: '云朵烘焙' }).click({ button: 'right' })
  await button('操作').click()
  await page.locator('.tool-drawer:visible').getByText('确定', { exact: true }).click()
  await mine.dialog().getByRole('button', { name: '确定标记' }).click()
  await mine.says('收款完成！')
  const due = stored.flatMap((one) => (one.supplier === '云朵烘焙' ? [one.dueAmount] : []))
  // The customer's deliveries are the second and the fifth: 29.5 + 60 = 89.5, booked as one
  // payment.
  const amount = due.reduce((sum, one) => sum + one, 0)
  expect(await boss.find('T_inMoney', { gid })).toMatchObject([{ supplier: '云朵烘焙', amount, dueAmount: amount }])
  expect(mine.errors).toEqual([])
})
