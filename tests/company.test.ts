/*
 * Plays tasks from a company's daily work on a phone, and checks the outcome on the screen, in the
 * stored records or in both. `useOffice` supplies the users: `mine` is the phone behind the
 * helpers here, `boss` reads and writes records directly, and `clerk` opens a phone of his own. A
 * typical test opens a page, taps cards and commands, answers dialogs, and polls until the page
 * has caught up. After each test the error list of `mine` must be empty, so a test that causes
 * failures on purpose has to clear it before it ends.
 */
import { afterEach, expect, test } from 'vitest'
import { chooseFiles, holdRequests, loseAnswers } from './browser.ts'
import { pullAndRead, pauseToRead } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'

const office = useOffice({ books: true })
// This looks at the errors of `mine` alone; a phone opened with `clerk.phone()` isn't covered.
afterEach(() => expect(office.mine.errors).toEqual([]))

/**
 * Waits for the route without its query, so that `card` doesn't search the page that is being
 * left. The address is given without `GROUP`, unlike that of the phone's own `open`.
 */
async function open(address: string) {
  await office.mine.open(`${GROUP}/${address}`)
  await expect.poll(office.mine.route).toBe(`${GROUP.slice(1)}/${address.split('?')[0]}`)
}
/**
 * The text may be any part of the card, and an empty one matches every such card. Where several
 * cards can match, the caller needs `first()`, because a tap on more than one match fails.
 */
const card = (text: string) => office.mine.shown().locator('.record-card.is-normal', { hasText: text })
const answer = (name: string) => office.mine.answer(name)

test('a user marks open items as paid, and gets one receipt for each customer', async () => {
  const { boss, mine } = office
  const { page, shown } = mine
  await open(`finance/inMoney/ListNoEnd?NoEndId=${gid}&back=1`)
  // the user chooses a customer by a long press, takes that back by a tap, and chooses another one
  await card('云朵烘焙').click({ delay: 700 })
  // Once a long press has begun the choosing, a tap takes the choice back, and the button returns
  // to 请选择.
  await card('云朵烘焙').tap()
  await shown().getByText('请选择').waitFor()
  await card('橙子玩具').click({ delay: 700 })
  const next = shown().getByRole('button', { name: /^确定/ })
  await expect.poll(() => next.textContent()).toBe('确定1条 2040元')
  let isCounted = false
  // Set by the first reply to a request that contains `ChaXunCount`, and `||=` keeps it true from
  // then on. A request without a body counts as no match.
  page.on('response', (reply) => void (isCounted ||= reply.request().postData()?.includes('ChaXunCount') ?? false))
  const pull = pullAndRead(page, () => isCounted)
  // Pulls again about once a second until the list has been counted anew. The check after it shows
  // that the chosen customer and the sum survive the refresh.
  await expect.poll(pull, { interval: 1000 }).toBe(true)
  await expect.poll(() => next.textContent()).toBe('确定1条 2040元')
  await next.tap()
  await page.locator('.van-dialog', { hasText: '橙子玩具 2040元' }).waitFor()
  await answer('确定标记')
  await mine.says('收款完成！')
  await answer('确定')
  await expect.poll(() => card('橙子玩具').count()).toBe(0)
  expect(await boss.first('T_inMoney', { supplier: '橙子玩具' })).toMatchObject({ amount: 2040, dueAmount: 2040, gid })

  // Nothing is being chosen now, so a tap opens the customer's items, where the long press above
  // chose the customer as a whole.
  await card('木棉文具').tap()
  await expect.poll(() => card('手账返单').count()).toBe(1)
  await pauseToRead()
  await card('手账返单').tap()
  await mine.command('确定')
  await answer('确定标记')
  await mine.says('收款完成！')
  await answer('确定')
  await mine.shown().getByText('空空如也').waitFor()
  await mine.tap('返回')
  await card('云朵烘焙').waitFor()
  await expect.poll(() => card('木棉文具').count()).toBe(0)
  expect(await boss.first('T_outProduct', { names: '手账返单' })).toMatchObject({ used: 1 })
})

test('a user records delivered goods as a worker’s piece work, from the menu or in a form', async () => {
  const { boss, mine } = office
  await open(`finance/salary/ListWait?waitId=${gid}&back=1`)
  await card('手账本').tap()
  await mine.command('记:沈秋分')
  await answer('确定')
  await mine.says('记工完成！')
  await answer('确定')
  await expect.poll(() => card('手账本').count()).toBe(0)
  // The work record refers to the worker by id, so that is looked up first. The amount below comes
  // from 180 × 6.6 = 1188, a quarter of which is 297.
  const { _id } = (await boss.first('T_staff', { name: '沈秋分' }))!
  // the 180 pieces were sold at 6.6 each, and the worker gets a quarter of that
  expect(await boss.first('T_work', { supplier_fid: _id, gid })).toMatchObject({ amount: 297 })

  await open(`production/work/ListWait?waitId=${gid}&back=1`)
  const waiting = () => mine.shown().locator('.record-card.is-normal').count()
  // Waits for at least two cards and then counts again, because the poll itself doesn't return the
  // number. One card is about to go, and another is needed for the form.
  const before = await expect.poll(waiting).toBeGreaterThan(1).then(waiting)
  await card('蛋糕盒').first().tap()
  await mine.command('不计件')
  await answer('不计件')
  await mine.says('1项不计件')
  await expect.poll(waiting).toBe(before - 1)
  await card('手提袋').tap()
  await mine.command('确定')
  await expect.poll(mine.title).toBe('记工新增')
  const line = () => mine.shown().locator('.record-card.is-text').textContent()
  await expect.poll(line).toContain('金额：67.5')
  // The goods were handed to the form by the list, so the same amount after a reload shows that
  // the form doesn't depend on the memory of the page.
  await mine.page.reload()
  await expect.poll(line).toContain('金额：67.5')
})

test('a user can choose a worker from the menu as soon as the network is back', async () => {
  const { page, errors, command, dialog } = office.mine
  let asked = 0
  await page.route('**/fn/ZSGC', (route) => {
    // Recognises the request that fetches the workers for the menu by its page size and table. The
    // counter rises for these requests alone: the first two are aborted, and from the third on
    // they go through.
    const isForMenu = /"pageSize":10,"tbname":"T_staff"/.test(route.request().postData()!)
    return isForMenu && ++asked <= 2 ? route.abort() : route.fallback()
  })
  await open(`finance/salary/ListWait?waitId=${gid}&back=1`)
  // Two requests must have failed before the menu is used, or the test would not show that the app
  // asks again.
  await expect.poll(() => asked).toBeGreaterThan(1)
  await card('').first().click({ delay: 700 })
  await command('记:沈秋分')
  await dialog().waitFor()
  // The aborted requests leave errors on the page, which `afterEach` would otherwise report.
  errors.splice(0)
})

test('the form for leave names the worker who opens it, also after a reload', async () => {
  const { clerk } = office
  // This `open` belongs to the clerk's phone and hides the helper of the same name, so the address
  // has to include `GROUP`.
  const { open, page, input } = await clerk.phone()
  await open(`${GROUP}/personnel/holiday/Edit?guId=${gid}&back=1`)
  const { name } = (await clerk.first('T_staff', { name_fid: clerk.user._id, gid }))!
  // Each round checks first and reloads afterwards, so the second round sees the form after a
  // reload.
  for (const _ of ['at once', 'after a reload']) {
    await expect.poll(() => input('supplier').inputValue()).toBe(name)
    await page.reload()
  }
})

test('a user who has begun to enter a colleague’s leave can ask for his own, and goes on with the colleague’s later', async () => {
  const { boss, mine } = office
  const worker = () => mine.input('supplier').inputValue()
  const { name } = (await boss.first('T_staff', { name_fid: boss.user._id, gid }))!
  await open(`personnel/holiday/Edit?id=${gid}&back=1`)
  await mine.field('supplier').click()
  await card('秦谷雨').click()
  await mine.input('cause').fill('搬家')
  // With `guId` the form shows the user's own name and no cause; with `id` the unfinished entry
  // for the colleague comes back. This order shows that opening the first doesn't overwrite the
  // second.
  for (const [mode, shown, cause] of [
    ['guId', name, ''],
    ['id', '秦谷雨', '搬家'],
  ]) {
    // Leaving for a blank page makes the next `open` load the app afresh, so the unfinished entry
    // must come from something that outlives the page.
    await mine.page.goto('about:blank')
    await open(`personnel/holiday/Edit?${mode}=${gid}&back=1`)
    await expect.poll(worker).toBe(shown)
    expect(await mine.input('cause').inputValue()).toBe(cause)
  }
})

test('a form that opens while its user’s rights are still loading can be filled in once they have arrived', async () => {
  const { open, page, field, shown } = await office.clerk.phone()
  // Holds back the requests that mention `T_position` until `release` is called. The wait for 请稍候
  // has to come before that, as it proves that the form opened without the rights.
  const release = await holdRequests(page, '**/fn/ZSGC', /T_position/)
  await open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  await shown().getByText('请稍候').first().waitFor()
  release()
  await field('supplier').click()
  await shown().locator('.record-card', { hasText: '橙子玩具' }).waitFor()
})

test('the owner adds a table to the rights of a position, and is asked before he loses his ticks', async () => {
  const { boss, mine } = office
  const { _id, permission } = (await boss.first('T_position', { jobName: '仓管', gid }))!
  await open(`personnel/position/Edit?_id=${_id}&back=1`)
  const count = mine.shown().getByText(/共 \d+ 项/)
  await count.tap()
  const row = mine.shown().locator('.rights-rows li', { hasText: '股份' })
  await row.getByText('查看').tap()
  await row.getByText('添加').tap()
  // Going back with unsaved ticks brings up the question; 继续编辑 stays on the page, and the ticks
  // must still be there for 确定.
  await mine.tap('返回')
  await mine.answer('继续编辑')
  await mine.tap('确定')
  // The number in the form must change before saving: with 12 tables before, 共 12 项 has to
  // disappear. Otherwise the old rights might be saved.
  await expect.poll(() => count.textContent()).not.toContain(`共 ${permission.length} 项`)
  await mine.command('保存')
  await mine.says('操作已完成！')
  const saved = (await boss.first('T_position', { _id, gid }))!.permission
  const rights = { look: true, add: true, edit: false, del: false }
  // The order is free, but every earlier right must still be there unchanged, next to the new one
  // with just 查看 and 添加 ticked.
  expect(saved).toEqual(
    expect.arrayContaining([...permission, { cnName: '股份', tbname: 'T_stock', permission: rights }]),
  )
})

test('a user switches the workbench to his other company, and stays there after a reload', async () => {
  const { boss, mine } = office
  const groupname = '青木工坊'
  // The two names differ so that the test can tell them apart: the title and the card show the
  // short one, the menu page the full one.
  await boss.foundCompany(groupname, { fullname: '青木木工坊' })
  await mine.page.goto('/')
  await mine.page.getByRole('tab', { name: '工作台' }).tap()
  await expect.poll(mine.title).toBe('纸鸢盒业')
  await mine.tap('切换')
  await card(groupname).tap()
  await expect.poll(mine.title).toBe(groupname)
  await mine.tap('菜单')
  await mine.shown().getByText('青木木工坊').waitFor()
  await mine.page.reload()
  await mine.shown().getByText('青木木工坊').waitFor()
})

test('a user imports goods from a spreadsheet; the second time nothing is added', async () => {
  const { page, errors, command, titles, says } = office.mine
  await open('production/takeStock/List?id=x&back=1')
  await card('拼图盒').waitFor()
  const choose = () => chooseFiles(page, () => command('导入Excel'), 'tests/files/goods.xlsx')
  // the code that reads spreadsheets is loaded when the user chooses the first one
  await page.context().setOffline(true)
  await choose()
  await says('加载失败，请检查网络！')
  await page.context().setOffline(false)
  // Takes out the errors of the failed loading for `afterEach`, and at the same time demands that
  // there were some.
  expect(errors.splice(0)).not.toEqual([])
  // The same file is chosen twice. The titles must be equal after both rounds, so a repeated
  // import may not double the goods.
  for (const said of ['操作完成', '没有新的商品']) {
    await choose()
    await says(said)
    await says('只读取了第一个工作表，没有读取旧价目')
    await expect.poll(titles).toEqual(['铜版纸', '双胶纸', '彩喷纸'])
  }
})

test('a user imports goods and gets no answer: he reads that the server has perhaps stored them, and finds them in the list', async () => {
  const { page, errors, command, says } = office.mine
  await open('production/takeStock/List?id=x&back=1')
  await card('拼图盒').waitFor()
  // The request itself gets through and just the answer is lost, which is why the article can turn
  // up in the list although the app has no confirmation.
  const reconnect = await loseAnswers(page, '**/fn/ZSGC', /TianJia/)
  const buffer = Buffer.from('<table><tr><td>名称<td>尺寸<tr><td>牛卡<td>787</table>')
  await chooseFiles(page, () => command('导入Excel'), { name: '商品.xls', mimeType: 'text/html', buffer })
  await says('没有收到答复，可能已经保存')
  await card('牛卡').waitFor()
  reconnect()
  errors.splice(0)
})

const importFile = (content: string) => {
  // `latin1` turns each character up to \xff into exactly one byte, so a test can spell out the
  // raw bytes of a Chinese encoding. UTF-8 would make two bytes of \xc3.
  const file = { name: '商品.xls', mimeType: 'application/vnd.ms-excel', buffer: Buffer.from(content, 'latin1') }
  return chooseFiles(office.mine.page, () => office.mine.command('导入Excel'), file)
}

test('a user can leave the list while his goods are imported, and reads when they are stored', async () => {
  const { page, route, says } = office.mine
  await page.goto('/')
  // The start page must be in the history before the list opens, because `goBack` returns to it
  // below.
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  await open('production/takeStock/List?id=x&back=1')
  // Holding the request keeps the import unfinished while the user leaves. 操作完成 must then appear
  // on the start page, not in the list.
  const release = await holdRequests(page, '**/fn/ZSGC', /TianJia/)
  await importFile('<table><tr><td>\xc3\xfb\xb3\xc6<td>\xb3\xdf\xb4\xe7<tr><td>A4<td>80</table>')
  await says('正在处理 1 条')
  await page.goBack()
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  release()
  await says('操作完成')
  await pauseToRead()
})

test('a user who imports an XML file is asked for an xlsx file', async () => {
  await open('production/takeStock/List?id=x&back=1')
  await importFile('<?xml version="1.0"?><Workbook><Worksheet><Table><Row/></Table></Worksheet></Workbook>')
  await office.mine.says('无法读取，请选择 xlsx 格式的文件')
})

test.each([
  ['names the Chinese encoding, as Excel does', '<meta content="text/html; charset=gb2312">', '1.10'],
  ['does not name its encoding', '', '1.20'],
])('a user imports goods with merged cells from a web page that %s', async (_, head, size) => {
  // The cell across two columns fills 描述 and 厚度, so the size lands under 尺寸. In the second row the
  // name reaches down from above and shifts the cells by one. The two cases use different sizes,
  // so each finds its own single record.
  await open('production/takeStock/List?id=x&back=1')
  // the headings 名称, 描述, 厚度 and 尺寸, and the article 纸
  const table = `<tr><td>\xc3\xfb\xb3\xc6<td>\xc3\xe8\xca\xf6<td>\xba\xf1\xb6\xc8<td>\xb3\xdf\xb4\xe7
    <tr><td rowspan=2>\xd6\xbd<td colspan=2><td>${size}
    <tr><td colspan=2><td>1.30`
  await importFile(`<html>${head}<table>${table}</table></html>`)
  await office.mine.says('操作完成')
  expect(await office.boss.find('T_Product', { name: '纸', size })).toHaveLength(1)
})

test('a worker opens the form for leave or a loan from the menu; his request reaches his superior and the owner', async () => {
  const { boss, clerk } = office
  const his = await clerk.phone()
  const own = (await boss.first('T_staff', { name_fid: clerk.user._id, gid }))!
  const position = (await boss.first('T_position', { _id: own.position_fid, gid }))!
  // The superiors are the staff whose position is the one named as supervisor in the clerk's
  // position; there may be several.
  const superiors = await boss.find('T_staff', { position: position.supervisorName, gid })
  for (const [menu, request, cause] of [
    ['personnel', '请假', '搬家'],
    ['finance', '借款', '交房租'],
  ] as const) {
    await his.open(`${GROUP}/${menu}/menu?id=${gid}`)
    // The icon is not inside the text but beside it, so the search goes up to the parent first.
    await his.shown().getByText(request, { exact: true }).locator('..').locator('.van-icon').tap()
    await his.shown().getByText(`添加${request}`).tap()
    await his.field('cause').locator('textarea').fill(cause)
    await his.save()
    await open(`personnel/audit/List?id=${gid}&back=1`)
    await card(cause).waitFor()
  }
  // the clerk has entered no number of days: the form stores one day
  expect(await boss.first('T_holiday', { cause: '搬家' })).toMatchObject({ days: '1天' })
  const { boss_ids } = (await boss.first('T_audit', { uid: clerk.user._id, tbname: 'T_lendMoney' }))!
  // `toEqual` also compares the order: the superiors come first, as the query returns them, and
  // the owner last.
  expect(boss_ids).toEqual([...superiors.map(({ _id }) => _id), boss.user._id])
})
