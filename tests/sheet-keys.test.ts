/*
 * Works the sheet pages with keys, mouse, clipboard and an input method, and checks the cells on
 * the screen and, after saving, the stored records. Cells are addressed by row and column counted
 * from 0, while the place shown on the page counts rows from 1, as in A1. The tests share one
 * office, so records of earlier tests may still fill the first rows. Where a test needs a free row
 * it counts the stored records first: with n records, row n is the first free one.
 */
import { beforeEach, expect, test } from 'vitest'
import { holdRequests } from './browser.ts'
import { compose } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'
import { useKeys, useSheet } from './sheets.ts'

/** The sheet, used with mouse and keyboard. */
const office = useOffice({ clipboard: true })

const { cell, expectCell } = useSheet(office)
const { press, type } = useKeys(office)
const place = () => office.mine.shown().locator('.sheet-place').textContent()

// Tests write to the clipboard from within the page, and the sheet pastes from it. The browser
// allows this only with these permissions.
beforeEach(() => office.mine.page.context().grantPermissions(['clipboard-read', 'clipboard-write']))

test('typing into a selected cell replaces its text; F2, Enter and a second click edit it', async () => {
  const { boss, mine } = office
  const _id = await boss.store('T_Product', { name: '纸盒', existCount: 60 })
  await mine.open(`${GROUP}/production/takeStock/Table?id=${gid}&back=1`)
  await expectCell(0, 0).toBe('纸盒')
  // This position is fixed, unlike columns that other tests look up by title, so a new column in
  // front of it breaks the test.
  const countColumn = 10
  await cell(0, countColumn).click()
  await type('58')
  await press('Enter')
  await expectCell(0, countColumn).toBe('58')

  // Each way must keep the text and put the caret at its end: Backspace turns 58 into 5, and the 9
  // makes it 59. If the text were replaced instead, only 9 would be left. The later rounds start
  // from 59 and arrive at 59 again.
  for (const edit of [() => press('F2'), () => press('Enter'), () => cell(0, countColumn).click()]) {
    // Going to another cell first makes the next click on the count a first click, which only
    // selects it.
    await cell(0, 0).click()
    await cell(0, countColumn).click()
    await edit()
    await press('Backspace', '9')
    await press('Tab')
    await expectCell(0, countColumn).toBe('59')
  }
  await cell(0, countColumn).click()
  await type('1')
  await expectCell(0, countColumn).toBe('1')
  // Escape drops the typed text and brings back the former one. The cell stays selected, so the
  // next character replaces its text again.
  await press('Escape')
  await expectCell(0, countColumn).toBe('59')
  await type('2')
  await expectCell(0, countColumn).toBe('2')
  await press('Escape')
  await mine.page.evaluate(() => navigator.clipboard.writeText('1200'))
  await press('Control+v')
  await expectCell(0, countColumn).toBe('1200')
  // This enters text without any key presses, so a sheet that listens to keys alone would miss it.
  await mine.page.keyboard.insertText('61')
  await expectCell(0, countColumn).toBe('61')
  await mine.tap('保存')
  await mine.says('操作已完成！')
  // The typed count is stored as text, so a comparison with the number 61 would fail.
  expect(await boss.first('T_Product', { _id })).toMatchObject({ existCount: '61' })
  expect(mine.errors).toEqual([])
})

test('a user selects, cuts and pastes cells by keyboard, and undoes and redoes it', async () => {
  const { boss, mine } = office
  await mine.open(`${GROUP}/groupBook/Table?id=${gid}&back=1`)
  const filled = await boss.find('T_groupBook', { gid })
  await cell(0, 0).waitFor()
  // One Tab from the save button leads into the sheet, so the mouse is not needed to get there.
  await mine.button('保存').focus()
  await press('Tab')
  await expect.poll(place).toContain('A1')
  const down = Array(filled.length).fill('ArrowDown')
  await press(...down)
  const y = filled.length
  await type('云朵纸业')
  await press('ArrowDown')
  await type('白鹭印刷')
  await press('ArrowUp', 'Shift+ArrowDown')
  // ArrowUp goes back to row y and Shift+ArrowDown extends the selection by one row. Counted from
  // 1, these are rows y + 1 and y + 2.
  await expect.poll(place).toBe(`A${y + 1}:A${y + 2}`)
  await press('Control+x')
  await expectCell(y + 1, 0).toBe('')
  await press('Control+z')
  await expectCell(y + 1, 0).toBe('白鹭印刷')
  // The first undo brought back both cut cells in one step. This one takes back the typing of
  // 白鹭印刷. The two redos below repeat first the typing and then the cut.
  await press('Control+z')
  await expectCell(y + 1, 0).toBe('')
  await expectCell(y, 0).toBe('云朵纸业')
  await press('Control+y', 'Control+y')
  await expectCell(y, 0).toBe('')
  // Undo and redo leave the clipboard alone, so it still holds the two names that were cut.
  // Starting from the first cell, one ArrowDown for each stored record leads to row y again.
  await press('Control+Home', 'End', 'Home', ...down, 'Control+v')
  await expectCell(y, 0).toBe('云朵纸业')
  await expectCell(y + 1, 0).toBe('白鹭印刷')
  // a copied empty cell also replaces what it is pasted over
  await press('ArrowDown', 'Shift+ArrowDown', 'Control+c', 'ArrowUp', 'Control+v')
  // Copied were 白鹭印刷 and the empty cell below it. Pasted one row higher, they replace 云朵纸业 and
  // 白鹭印刷.
  await expectCell(y, 0).toBe('白鹭印刷')
  await expectCell(y + 1, 0).toBe('')
  await press('Control+z')
  await expectCell(y + 1, 0).toBe('白鹭印刷')
  // Shift+F10 opens the menu of the selected row, and not of the row under the mouse
  await cell(y + 1, 0).click()
  // The click leaves the mouse over row y + 1, while ArrowUp selects row y. The new row must push
  // 云朵纸业 down; a menu for the row under the mouse would leave it where it is.
  await press('ArrowUp', 'Shift+F10')
  await mine.page.getByRole('button', { name: '在前面插入一个新行' }).click()
  await expectCell(y, 0).toBe('')
  await expectCell(y + 1, 0).toBe('云朵纸业')
  // after a question or the menu the sheet has the focus again
  await mine.page.evaluate(() => navigator.clipboard.writeText('青石茶厂\n山'))
  await cell(y + 3, 0).click()
  await press('Control+v')
  // 山 has one character, and the field takes 2 to 6.
  await mine.says('山（字数介于 2~6 个）')
  await mine.page.getByRole('button', { name: '确定', exact: true }).click()
  // No click comes between the dialog and this key, so the undo works only if the sheet has got
  // the focus back.
  await press('Control+z')
  await expectCell(y + 3, 0).toBe('')
  await mine.page.evaluate(() => navigator.clipboard.writeText('青石茶厂'))
  await cell(y + 3, 0).click({ button: 'right' })
  await mine.page.getByRole('button', { name: '粘贴...' }).click()
  await expectCell(y + 3, 0).toBe('青石茶厂')
  await press('Control+z')
  await expectCell(y + 3, 0).toBe('')
  await press('PageDown')
  // The word boundary keeps a longer row number from counting as the old place: A12 does not match
  // A1.
  await expect.poll(place).not.toMatch(new RegExp(`^A${y + 1}\\b`))
  await press('Control+a')
  await expect.poll(place).toMatch(/^A1:/)
  expect(mine.errors).toEqual([])
})

test('a word that a user types in pinyin replaces the text of the selected cell; a user makes a column wider with the mouse', async () => {
  const { mine } = office
  const { page } = mine
  await mine.open(`${GROUP}/structure/Table?id=${gid}&back=1`)
  await cell(0, 0).click()
  // The cell must hold some text beforehand, or the test could not tell replacing from filling in.
  await expectCell(0, 0).not.toBe('')
  await compose(page, 'she ji', '设计')
  await press('Enter')
  await expectCell(0, 0).toBe('设计')

  const title = mine.shown().locator('.sheet-title[data-x="0"]')
  const { x, y, width } = (await title.boundingBox())!
  // The right edge of the title is the grip. Dragging it by 50 pixels must widen the title and the
  // cells below it alike.
  await page.mouse.move(x + width, y + 20)
  await page.mouse.down()
  await page.mouse.move(x + width + 50, y + 20, { steps: 3 })
  await page.mouse.up()
  const widthOf = async (one: typeof title) => (await one.boundingBox())!.width
  expect(await widthOf(title)).toBe(width + 50)
  expect(await widthOf(cell(0, 0))).toBe(width + 50)
  await title.locator('i').dblclick()
  // The double click must take back at least the added 50 pixels. The column may also become
  // narrower than it was at first.
  await expect.poll(() => widthOf(cell(0, 0))).toBeLessThan(width + 1)
  expect(mine.errors).toEqual([])
})

test('a user types dates and partners into the sheet; a day that does not exist is refused', async () => {
  const { boss, mine } = office
  await boss.store('T_groupBook', { nickname: '松针纸业' })
  await boss.store('T_groupBook', { nickname: '松果茶铺' })
  await mine.open(`${GROUP}/stock/Table?id=${gid}&back=1`)
  await cell(0, 0).click()
  await type('松')
  await mine.page.getByRole('button', { name: '松针纸业' }).waitFor()
  await press('ArrowDown', 'Enter')
  // The test does not rely on the order of the suggestions, so either partner will do.
  await expect.poll(() => cell(0, 0).textContent()).toMatch(/^松(针纸业|果茶铺)$/)
  const startColumn = 9
  // suggestions that arrive late do not change what is being typed
  const releaseSuggestions = await holdRequests(mine.page, '**/fn/ZSGC')
  await cell(1, 0).click()
  await type('松针纸业')
  await press('Tab')
  await cell(1, startColumn).click()
  // Typing stops halfway so that the held answers arrive in the middle of it. The rest, 6-05, must
  // join this beginning to make 2026-06-05.
  await type('2026-0')
  const reference = await mine.shown().locator('.sheet-title', { hasText: '股东姓名FID' }).getAttribute('data-x')
  releaseSuggestions()
  // The filled reference shows that the late answer has arrived. Without this wait the typing
  // could go on before it, and the test would prove nothing.
  await expectCell(1, Number(reference)).not.toBe('')
  await type('6-05')
  await press('Enter')
  await expectCell(1, startColumn).toBe('2026-06-05')

  await cell(0, startColumn).click()
  // Dots and single digits are accepted too, and the cell shows the date in its usual form.
  await type('2026.6.5')
  await press('Enter')
  await expectCell(0, startColumn).toBe('2026-06-05')
  await cell(0, startColumn).click()
  await type('2026-02-30')
  await press('Tab')
  await mine.says('生效日期：2026-02-30 请重新输入！')
  // February has no 30th, so the cell goes back to the date it held before.
  await expectCell(0, startColumn).toBe('2026-06-05')

  // Enter takes the marked suggestion, also when the list has become shorter
  const releaseSearch = await holdRequests(mine.page, '**/fn/ZSGC', /松针/)
  await cell(2, 0).click()
  await type('松针')
  const offered = mine.shown().locator('.sheet-items button')
  // Each try moves the mark one item down and reads it, so polling walks through the list until
  // the mark is on 松针纸业, wherever that stands.
  const next = () => press('ArrowDown').then(() => offered.and(mine.page.locator('.is-at')).textContent())
  await expect.poll(next).toContain('松针纸业')
  releaseSearch()
  // Only one suggestion is left now, so a mark kept as a mere position could point past the end of
  // the list. Enter must still take the marked name.
  await expect.poll(() => offered.count()).toBe(1)
  await press('Enter')
  await expectCell(2, 0).toBe('松针纸业')
  expect(mine.errors).toEqual([])
})

test('when a user picks an account for a contact in the sheet, the contact gets the nickname of the account, not the phone number', async () => {
  const { boss, clerk, mine } = office
  const { _id, username } = clerk.user
  const contentObj = { nickname: '苇叶' }
  await clerk.ask({ tbname: 'uni-id-users', M_action: 'XiuGai', matchObj: { _id }, contentObj })
  // The fresh date brings this contact to the first row, where the following steps expect it.
  const contact = await boss.store('T_groupBook', { nickname: '芦苇纸行', register_date: Date.now() })
  await mine.open(`${GROUP}/groupBook/Table?id=${gid}&back=1`)
  await expectCell(0, 0).toBe('芦苇纸行')
  await cell(0, 0).click()
  await mine.button('选择公司简称').click()
  await mine.tap('搜索')
  await mine.shown().getByRole('searchbox').fill(username)
  // The search must have narrowed the list to one card before the click, which needs a single
  // match.
  await expect.poll(() => mine.shown().locator('.record-card').count()).toBe(1)
  await mine.shown().locator('.record-card').click()
  await expectCell(0, 0).toBe('苇叶')
  await mine.tap('保存')
  await mine.says('操作已完成！')
  // Besides the nickname the contact keeps the id of the picked account.
  expect(await boss.first('T_groupBook', { _id: contact })).toMatchObject({ nickname: '苇叶', nickname_fid: _id })
  expect(mine.errors).toEqual([])
})

test('Enter goes on to the next cell, Alt+Enter begins a new line of text in the selected cell', async () => {
  const { boss, mine } = office
  // This sheet is opened with the id of the user, not with that of the company.
  await mine.open(`/pages/tabbar/tabbar-5/address/Table?id=${boss.user._id}&back=1`)
  const address = mine.shown().locator('.sheet-title', { hasText: '详细地址' })
  const x = Number(await address.getAttribute('data-x'))
  await cell(0, x).click()
  await type('示例街1号')
  await press('Alt+Enter')
  await type('二楼')
  await press('Enter')
  await expectCell(0, x).toBe('示例街1号\n二楼')
  // The place no longer names the address column, so Enter has moved the selection on.
  await expect.poll(place).not.toContain('详细地址')
  await cell(0, x).click()
  // The repeated street alone has 3 × 20 = 60 characters, more than the 50 allowed. The refused
  // text must not replace the former address.
  await mine.page.keyboard.insertText(`${'示例街'.repeat(20)}3楼 13000000001`)
  await press('Enter')
  await mine.says('字数介于 0~50 个')
  await expectCell(0, x).toBe('示例街1号\n二楼')
  expect(mine.errors).toEqual([])
})

test('a user pastes twenty articles from another program, corrects and saves them by keyboard', async () => {
  const { boss, mine } = office
  const { page } = mine
  await mine.open(`${GROUP}/production/product/List?id=${gid}&back=1`)
  await mine.button('操作').focus()
  await press('Enter')
  await page.locator('.tool-drawer').getByRole('button', { name: '表格' }).focus()
  await press('Enter')
  await expect.poll(mine.route).toMatch(/Table$/)
  await cell(0, 0).waitFor()
  const y = (await boss.find('T_Product', { gid })).length
  // Tabs separate the columns and line breaks the rows, so this text fills 20 rows of three cells.
  const articles = Array.from({ length: 20 }, (_, n) => `礼盒${n + 1}\t磁吸翻盖\t${n + 1}*22`)
  await page.evaluate((text) => navigator.clipboard.writeText(text), articles.join('\r\n'))
  await mine.button('保存').focus()
  await press('Tab', ...Array(y).fill('ArrowDown'), 'Control+v')
  await expectCell(y + 19, 2).toBe('20*22')
  // F2 edits 礼盒1, Backspace removes the 1, and 一 makes it 礼盒一.
  await press('F2', 'Backspace')
  await type('一')
  // While a cell is being edited ArrowLeft moves only the caret. Tab then leaves for column 1,
  // which is the cell that Delete empties next.
  await press('ArrowLeft', 'Tab')
  await expectCell(y, 0).toBe('礼盒一')
  await press('Delete')
  await expectCell(y, 1).toBe('')
  await press('Control+z')
  await expectCell(y, 1).toBe('磁吸翻盖')
  await mine.button('保存').focus()
  await press('Enter')
  await mine.says('操作已完成！')
  // All twenty rows have this brand only because the undo restored the emptied cell; otherwise
  // there would be 19.
  expect(await boss.find('T_Product', { gid, brand: '磁吸翻盖' })).toHaveLength(20)
  await mine.button('返回').focus()
  await press('Enter')
  await expect.poll(mine.route).toMatch(/List$/)
  await mine.card('礼盒20').waitFor()
  expect(mine.errors).toEqual([])

  // a user who may only look at the goods has no way to the sheet in which they are changed
  const clerk = (await boss.first('T_staff', { gid, name_fid: office.clerk.user._id }))!
  const permission = [{ tbname: '', permission: { look: true, add: false, edit: false, del: false } }]
  await boss.change('T_position', clerk.position_fid, { permission })
  const clerkPhone = await office.clerk.phone()
  // The rights of the clerk come with this answer. While it is held back, the button can only ask
  // him to wait.
  const release = await holdRequests(clerkPhone.page, '**/fn/ZSGC', /"tbname":"T_staff".*T_position/)
  await clerkPhone.open(`${GROUP}/production/product/List?id=${gid}&back=1`)
  await clerkPhone.card('礼盒20').waitFor()
  await clerkPhone.button('操作').tap()
  await clerkPhone.says('请稍后...')
  release()
  // The export entry shows that the drawer has been filled. Only then does a missing 表格 mean that
  // it is not offered.
  await expect.poll(() => clerkPhone.page.locator('.tool-drawer button').allTextContents()).toContain('导出Excel')
  expect(await clerkPhone.page.locator('.tool-drawer').getByText('表格').count()).toBe(0)
})

test('a user who copies staff gets new numbers for them; a row with a taken number is marked, the others are stored', async () => {
  const { boss, mine } = office
  // A date one second ahead puts this person into the first row, before the staff stored earlier.
  await boss.store('T_staff', { name: '林小雨', jobNum: '1002', state: '1', register_date: Date.now() + 1000 })
  await mine.open(`${GROUP}/personnel/staff/Table?id=${gid}&back=1`)
  await expectCell(0, 0).toBe('林小雨')
  const staff = await boss.find('T_staff', { gid })
  const titles = await mine.shown().locator('.sheet-title').allTextContents()
  const number = Number(await mine.shown().locator('.sheet-title', { hasText: '工号' }).getAttribute('data-x'))
  expect(titles).toContain('工号')

  // a value with several fields opens a form
  const skills = Number(await mine.shown().locator('.sheet-title', { hasText: '学历技能' }).getAttribute('data-x'))
  await cell(0, skills).click()
  await press('Enter', 'Enter')
  await mine.page.locator('.sheet-value textarea').nth(1).click()
  await type('焊工')
  await expect.poll(() => cell(0, skills).textContent()).toContain('焊工')
  await cell(0, 0).click()
  // Shift+End selects the first row to its last column. Home and the arrows then lead to the first
  // free row, where the copy is pasted, and a second copy follows one row below.
  await press('Shift+End', 'Control+c', 'Home', ...Array(staff.length).fill('ArrowDown'), 'Control+v')
  await press('ArrowDown', 'Control+v')
  const y = staff.length
  await expectCell(y + 1, 0).toBe('林小雨')
  // The number is left out of the pasted copy and stays empty until the save assigns a new one.
  await expectCell(y, number).toBe('')
  await cell(y + 1, number).click()
  await type('1002')
  await press('Enter')
  await mine.tap('保存')
  // Index y + 1 is row y + 2 for the user, who counts from 1. Its number 1002 belongs to the
  // copied person.
  await mine.says(`第${y + 2}行:工号 1002 已存在`)
  await mine.page.getByRole('button', { name: '确定', exact: true }).click()
  await expect.poll(() => cell(y + 1, number).getAttribute('class')).toContain('is-refused')
  const people = await boss.find('T_staff', { gid, name: '林小雨' })
  // These are the original and the first copy; the refused row is not stored.
  expect(people).toHaveLength(2)
  expect(new Set(people.map(({ jobNum }) => jobNum)).size).toBe(2)
  // the sheet shows only the day of hiring, but a copied row also keeps the hour
  expect(new Set(people.map(({ up_time }) => up_time)).size).toBe(1)
  await expect.poll(() => cell(y, number).textContent()).not.toBe('')
})
