/*
 * Drives the app's entry forms in a browser page and checks what ends up in the database. Many
 * tests prepare records through office.boss, open a form by its route through office.mine, type
 * and save, then compare the stored record or the message on the page. Others interrupt a form by
 * a reload, a lost answer, a held request or a stopped clock, to see that drafts, locks and
 * delayed closing behave. Since saving and navigation run asynchronously, results are mostly
 * polled before they are relied on.
 */
import { expect, test } from 'vitest'
import type { Locator } from 'playwright-core'
import { DAY } from '#model/clock.ts'
import { nextFrames, holdRequests, loseAnswers } from './browser.ts'
import { pauseToRead, tapTwice } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'

const office = useOffice({ clipboard: true })

/**
 * These helpers read office.mine when they are called, not when the module loads, so they can
 * stand outside the tests.
 */
const fillIn = (id: string, text: string) => office.mine.input(id).fill(text)
const says = (text: string) => office.mine.says(text)

const finish = () => office.mine.finish()

test('a user enters a delivery: he picks a customer and goods, changes a line and removes another', async () => {
  const { page, open, shown, button, tap, command, field } = office.mine
  const { store, find, first } = office.boss
  // The customer's code becomes the start of the delivery's number: BLCH0 gives BLCH0-1001 below.
  await store('T_groupBook', { nickname: '白鹭茶行', groupCode: 'BLCH0' })
  for (const name of ['礼盒甲', '礼盒乙', '礼盒丙'])
    await store('T_Product', { name, unit: '个', unitPrice: 2.5, isStatistics: '0' })

  await open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  await tap('增加明细')
  await says('没有选择客户')
  await field('supplier').click()
  await tapTwice(shown().getByText('白鹭茶行').first())
  // the form makes the number a moment after the customer is chosen
  await expect.poll(() => field('orderNums').locator('textarea').inputValue()).toBe('BLCH0-1001')

  await tap('增加明细')
  // One tap on plus gives a quantity of 1 for each of the three goods at 2.5, hence the amount of
  // 7.5.
  for (const name of ['礼盒甲', '礼盒乙', '礼盒丙'])
    await shown().locator('.record-card', { hasText: name }).locator('.van-stepper__plus').click()
  await tap('确定')
  await expect.poll(() => field('amount').locator('input').inputValue()).toBe('7.5')

  await shown().locator('.field-line', { hasText: '礼盒乙' }).click()
  // A price of 0 is refused and the line stays open, so the next fills go into the same line.
  await fillIn('unitPrice', '0')
  await command('确定')
  await says('数值有误')
  await fillIn('unitPrice', '3.25')
  await fillIn('quantity', '3')
  await tapTwice(button('确定'))
  // The changed line is worth 3 × 3.25 = 9.75. With two lines of 2.5 the sum is 14.75, which the
  // form shows as 14.8.
  await expect.poll(() => field('amount').locator('input').inputValue()).toBe('14.8')

  await tap('减少明细')
  await page.getByRole('button', { name: '是' }).click()
  await expect.poll(() => shown().locator('.field-line').count()).toBe(2)
  await fillIn('discount', '0.3')
  await fillIn('names', '中秋礼盒')
  await command('保存')
  // The removed line had quantity 1, so 9.75 + 2.5 = 12.25 is left, stored as 12.3. The discount
  // of 0.3 is an amount and not a factor: 12.3 − 0.3 leaves 12 to pay.
  await expect.poll(() => find('T_outProduct', { names: '中秋礼盒' })).toMatchObject([{ amount: 12.3, dueAmount: 12 }])
  const { _id: sid } = (await first('T_outProduct', { names: '中秋礼盒' }))!
  // sid ties a line to its delivery. The quantities are turned into numbers because they can be
  // stored as text, and sorted because the order of the rows does not matter here.
  expect((await find('T_outDetail', { sid })).map(({ quantity }: any) => Number(quantity)).sort()).toEqual([1, 3])
})

test('a form makes numbers and codes without loading the pinyin of all characters', async () => {
  const { page, open, input } = office.mine
  const loaded: string[] = []
  // The listener must be in place before the form opens, or an early load would go unnoticed. void
  // drops the value of the expression, as the handler has nothing to return.
  page.on('request', (request) => void (request.url().includes('/readings-') && loaded.push(request.url())))
  const value = (id: string) => input(id).inputValue()
  await open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  await fillIn('names', '贺卡')
  await page.keyboard.press('Tab')
  await expect.poll(() => value('outNumber')).toMatch(/^SPCK\d+$/)
  await open(`${GROUP}/groupBook/Edit?id=${gid}&back=1`)
  await fillIn('nickname', '松针纸业')
  await page.keyboard.press('Tab')
  // SZZY are the pinyin initials of 松针纸业 (song zhen zhi ye), so the code does come from the
  // characters.
  await expect.poll(() => value('groupCode')).toMatch(/^SZZY/)
  expect(loaded).toEqual([])
})

test('a new customer and new goods are added while a delivery is entered', async () => {
  const { open, tap, field } = office.mine
  const { find, first } = office.boss
  await open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  await field('supplier').click()
  await tap('去添加')
  // Nothing is filled in yet, so this save must be refused and the customer form must stay open
  // for the name.
  await finish()
  await says('公司简称不能为空')
  await fillIn('nickname', '新桥书局')
  await finish()
  await expect.poll(() => field('supplier').locator('textarea').inputValue()).toBe('新桥书局')
  await tap('增加明细')
  await tap('去添加')
  await fillIn('name', '书签')
  // The saves from here on close one form after another: the goods, then the line with its
  // quantity, then the delivery itself.
  await finish()
  await fillIn('quantity', '20')
  await finish()
  await fillIn('names', '开学季')
  await finish()
  await expect.poll(() => find('T_outProduct', { names: '开学季' })).toHaveLength(1)
  const { _id: sid, supplier_fid } = (await first('T_outProduct', { names: '开学季' }))!
  const { _id: productId } = (await first('T_Product', { name: '书签' }))!
  // The ids must point at the records created on the way; the right name in the delivery would not
  // prove the link.
  expect(await find('T_groupBook', { _id: supplier_fid })).toMatchObject([{ nickname: '新桥书局' }])
  expect(await find('T_outDetail', { sid })).toMatchObject([{ productId, quantity: '20' }])
})

test('a user who changes the payer of a receipt is told which lines belong to another customer; a paid delivery is locked', async () => {
  const { page, open, tap, button, card, route, field } = office.mine
  const { store, find } = office.boss
  const [supplier, other] = ['晨光文具', '听雨茶舍']
  const supplier_fid = await store('T_groupBook', { nickname: supplier, groupCode: 'CGWJ0' })
  await store('T_groupBook', { nickname: other, groupCode: 'TYCS0' })
  const deliveryId = await store('T_outProduct', { supplier, supplier_fid, names: '笔记本', amount: 80, dueAmount: 80 })
  // Picks a payer from the customer list. The wait for the route keeps the card from being looked
  // for on the receipt, before the list is open.
  const pay = async (name: string) => {
    await tap('选择付款方')
    await expect.poll(route).toContain('groupBook')
    await card(name).tap()
  }
  // The start page is opened first so that it lies below the receipt: the saved form is expected
  // to return there.
  await page.goto('/')
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  await open(`${GROUP}/finance/inMoney/Edit?id=${gid}&back=1`)
  await pay(supplier)
  await tap('增加明细')
  await card(supplier).tap()
  await field('quantity').waitFor()
  await finish()
  // The line with the delivery's 80 must be in the receipt before the payer changes, as the
  // conflict needs a line of the first customer.
  await field('detail').getByText('80').first().waitFor()
  // The change of payer brings a warning, and the save that follows is refused. T_inMoney gets no
  // record until the first payer is back.
  await pay(other)
  await says('明细第1项不是听雨茶舍的')
  await fillIn('names', '错账')
  await finish()
  await says('第1项属于晨光文具')
  expect(await find('T_inMoney', { names: '错账' })).toEqual([])
  await pay(supplier)
  await finish()
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  expect(await find('T_inMoney', { names: '错账' })).toHaveLength(1)

  await open(`${GROUP}/production/outProduct/Edit?_id=${deliveryId}&back=1`)
  // The receipt now refers to this delivery, which locks it: touching a field brings the message,
  // and there is no save button.
  await field('names').click()
  await says('本条记录已经被使用，不能修改。')
  expect(await button('保存').count()).toBe(0)
})

test('a superior reads a request that waits for him, and answers it in words', async () => {
  const { open, shown, field } = office.mine
  const { store, first } = office.boss
  // A request consists of two records: the leave itself, and a T_audit row with its table in
  // tbname and its id in productId. The page must follow this link to show the cause and the name,
  // which the T_audit row was not given.
  const productId = await store('T_holiday', { supplier: '韩梅', cause: '搬家' })
  await store('T_audit', { productId, tbname: 'T_holiday', type: '请假' })
  await open(`${GROUP}/personnel/audit/List?id=${gid}&back=1`)
  await shown().locator('.record-row', { hasText: '搬家' }).tap()
  await shown().locator('.field-card', { hasText: '韩梅' }).waitFor()
  await field('audit').getByText('待处理').waitFor()
  await fillIn('cause', '同意')
  await finish()
  // The answer goes into the cause of the T_audit row, not of the leave, and tbname must come
  // through the save unchanged.
  await expect.poll(() => first('T_audit', { productId })).toMatchObject({ cause: '同意', tbname: 'T_holiday' })
})

test('if the amount of a loan changes while a superior reads the request, his answer is refused until he has seen the new amount', async () => {
  const { open, shown, dialog, answer } = office.mine
  const { store, first, change } = office.boss
  const productId = await store('T_lendMoney', { supplier: '韩梅', cause: '修车', amount: 500 })
  await store('T_audit', { productId, tbname: 'T_lendMoney', type: '借款' })
  await open(`${GROUP}/personnel/audit/List?id=${gid}&back=1`)
  await shown().locator('.record-row', { hasText: '修车' }).tap()
  const loan = shown().locator('.field-card')
  await loan.getByText('500').waitFor()
  // The amount changes once 500 is on the screen. After an earlier change the form could load 8000
  // at once, and there would be nothing to refuse.
  await change('T_lendMoney', productId, { amount: 8000 })
  await fillIn('cause', '同意')
  await finish()
  await dialog().getByText('申请的内容已有修改').waitFor()
  expect(await first('T_audit', { productId })).not.toHaveProperty('cause')
  await answer('确定')
  await loan.getByText('8000').waitFor()
  // The words typed before the refusal are still in the form, so this second save stores them
  // without another fill.
  await finish()
  await expect.poll(() => first('T_audit', { productId })).toMatchObject({ cause: '同意' })
})

test('an owner who is not on the staff enters a loan for a worker without an account', async () => {
  const { open, field, card } = office.mine
  const supplier_fid = await office.boss.store('T_staff', { name: '康小寒', jobNum: '2100' })
  await open(`${GROUP}/finance/lendMoney/Edit?id=${gid}&back=1`)
  await field('supplier').click()
  await card('康小寒').click()
  await fillIn('cause', '看病')
  await fillIn('amount', '500')
  await finish()
  // The test types neither the type nor the worker's id: the form adds them, the id from the
  // picked card. The amount is stored as the typed text.
  const loan = { supplier: '康小寒', supplier_fid, type: '预支工资', amount: '500' }
  await expect.poll(() => office.boss.first('T_lendMoney', { cause: '看病' })).toMatchObject(loan)
})

test('a founder who asks for leave is led to add himself to the staff first', async () => {
  const { open, shown, button, tap, field } = office.mine
  await open(`${GROUP}/personnel/holiday/Edit?guId=${gid}&back=1`)
  await shown().getByText('还没有员工资料').waitFor()
  expect(await button('保存').count()).toBe(0)
  await tap('去添加')
  await field('jobNum').waitFor()
  await finish()
  // Back on the leave form, name and length are expected without typing, so the new staff record
  // must have reached the form that led to it.
  await expect.poll(() => field('supplier').getByRole('textbox').inputValue()).toBe('管理员')
  await expect.poll(() => field('days').getByRole('textbox').inputValue()).toBe('1天')
  // the examples in the form are not stored as the founder's papers
  const none = { selfCertify: [], resume: [], skillCertify: [], payAccount: [] }
  expect(await office.boss.first('T_staff', { name: '管理员' })).toMatchObject(none)
})

test('a user enters a worker’s days of work in a pay run, and the form shows the fixed pay for these days', async () => {
  const { open, tap, field, card } = office.mine
  const { store } = office.boss
  // The pay hangs on a chain: the staff record points to a position by position_fid, and the
  // position to a wage by wage_fid. With a link broken, the form could not get from the worker to
  // his 3000.
  const wage_fid = await store('T_wage', { name: '月薪', salary: 3000, minSalary: 1000 })
  const position_fid = await store('T_position', { jobName: '装订工', wage_fid })
  await store('T_staff', { name: '韩梅', jobNum: '2001', position_fid })
  await open(`${GROUP}/finance/salary/Edit?id=${gid}&back=1`)
  await field('structure').click()
  await card('总经办').first().click()
  await tap('增加明细')
  await card('韩梅').click()
  await fillIn('bubbDays', '15')
  // Fifteen days earn half of the salary: 3000 × 15 / 30 = 1500.
  await expect.poll(() => field('lead').locator('input').inputValue()).toBe('1500')
})

test('an unsaved delivery survives the back key and the end of the app', async () => {
  const { page, open, shown, tap, route, field } = office.mine
  const customer = '白鹭与新桥联合包装进出口贸易有限责任公司华南采购中心'
  await office.boss.store('T_groupBook', { nickname: customer, groupCode: 'BLXQ0' })
  await office.boss.store('T_Product', { name: '手提袋', unit: '个', unitPrice: 2.5, isStatistics: '0' })
  await page.goto('/')
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  await open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  await field('supplier').click()
  await shown().getByText(customer).first().click()
  // a field grows with a long name, even if the list of customers still covers the form
  const name = field('supplier').locator('textarea')
  // If the text were taller than its box, scrollHeight would exceed clientHeight and part of the
  // name would be hidden.
  await expect.poll(() => name.evaluate((text: any) => text.clientHeight >= text.scrollHeight)).toBe(true)
  await tap('增加明细')
  await shown().locator('.record-card', { hasText: '手提袋' }).locator('.van-stepper__plus').click()
  await tap('确定')
  await fillIn('names', '春茶')

  // On a changed form the back key asks first, and 继续编辑 keeps the form open. The reload then plays
  // the end of the app, from which the draft must bring back customer, line and name.
  await page.goBack()
  await page.getByRole('button', { name: '继续编辑' }).click()
  await page.reload()
  await says('已恢复上次没有保存的内容')
  expect(await name.inputValue()).toBe(customer)
  await finish()
  await says('操作已完成！')
  expect(await office.boss.find('T_outProduct', { names: '春茶' })).toMatchObject([{ supplier: customer, amount: 2.5 }])

  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  await open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  // The save must have removed the draft: a new form has its default type but no customer. The
  // type is awaited first, since an empty customer in a form that is still loading would prove
  // nothing.
  await expect.poll(() => field('type').locator('input').inputValue()).toBe('商品')
  expect(await name.inputValue()).toBe('')
  // A form without changes lets the back key through without a question.
  await page.goBack()
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
})

test('a user who was entering a line when the phone ended the app comes back to the delivery', async () => {
  const { page, open, tap, route, field } = office.mine
  const { store } = office.boss
  await store('T_groupBook', { nickname: '山月咖啡', groupCode: 'SYKF0' })
  await page.goto('/')
  await open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  await tap('选择客户')
  await expect.poll(route).toContain('groupBook')
  await office.mine.card('山月咖啡').tap()
  await fillIn('names', '夜班')
  // The type 自定义 leads to a line form of its own, EditLiberty, and the reload happens there. The
  // delivery below it is gone from memory then, so the app must go back to the delivery and its
  // draft instead of staying on a line that belongs to nothing.
  await fillIn('type', '自定义')
  await tap('增加明细')
  await expect.poll(route).toContain('EditLiberty')
  await page.reload()
  // route gives the path without a leading slash, hence slice(1).
  await expect.poll(route).toBe(`${GROUP.slice(1)}/production/outProduct/Edit`)
  await expect.poll(() => field('names').locator('textarea').inputValue()).toBe('夜班')
})

test('a form stores what the user typed: no defaults in old records, no guesses at numbers', async () => {
  const { open, field } = office.mine
  const { store, first } = office.boss
  const _id = await store('T_Product', { name: '木托盘', unitPrice: 2, size: '', unit: '个', nickname: '李' })
  // The whole record is kept for comparison with toEqual, so that a default written into the empty
  // size or into another untouched field would show.
  const before = await first('T_Product', { _id })
  await open(`${GROUP}/production/product/Edit?_id=${_id}&back=1`)
  // 1.5万 means 15000, but a reader of digits alone would take it for 1.5. The form must refuse it
  // and write nothing.
  await fillIn('unitPrice', '1.5万')
  await finish()
  await field('unitPrice').getByText('请只填数字').waitFor()
  expect(await first('T_Product', { _id })).toEqual(before)
  // the user taps the price to correct it: the next key must not replace all of it
  const price = field('unitPrice').locator('input')
  await price.tap()
  // Equal ends mean a caret without a selection.
  expect(await price.evaluate((input: HTMLInputElement) => input.selectionStart === input.selectionEnd)).toBe(true)

  // the user types key by key: the form must not read 1,50 as 1.50 before the user has typed 1,500
  await fillIn('unitPrice', '')
  // pressSequentially sends single keys, which fill does not, so the form passes through states
  // such as 1,50. In the end the comma and 元 are dropped and 1500 is stored.
  await price.pressSequentially('1,500元')
  await fillIn('unit', '')
  await finish()
  await says('操作已完成！')
  // Besides the two edited fields, up_time alone may differ from the earlier copy.
  const changed = { unitPrice: '1500', unit: '', up_time: expect.any(Number) }
  expect(await first('T_Product', { _id })).toEqual({ ...before, ...changed })
})

test('a form changes a selling price only after the user has changed the purchase price, and tells him', async () => {
  const { page, open, button, route, field, input } = office.mine
  const { store, first } = office.boss
  const price = (id: string) => field(id).locator('input')
  const prices = async () => [await price('buyPrice').inputValue(), await price('unitPrice').inputValue()]
  // Types with real keys, because whether a filled-in price is replaced depends on the tap and the
  // first key.
  const enter = async (id: string, text: string) => {
    await price(id).tap()
    await price(id).pressSequentially(text, { delay: 90 })
  }

  // The clock is installed before the app loads, so that runFor can later push the app's timers
  // on.
  await page.clock.install()
  const _id = await store('T_Product', { name: '牛皮纸', unit: '张', buyPrice: 10, unitPrice: 12 })
  await open(`${GROUP}/production/product/List?id=${gid}&back=1`)
  await expect.poll(route).toContain('List')
  await open(`${GROUP}/production/product/Edit?_id=${_id}&back=1`)
  // Passing through both price fields and saving another one must leave 12 in place. At the ratio
  // seen further down, where 6 gives 9, a price reckoned from 10 would be 15.
  await price('buyPrice').tap()
  await price('unitPrice').tap()
  await fillIn('brand', '查看')
  await finish()
  await expect.poll(route).toContain('List')
  expect(await first('T_Product', { _id })).toMatchObject({ brand: '查看', buyPrice: 10, unitPrice: 12 })

  // the first digit replaces the price that the form has filled in
  await open(`${GROUP}/production/product/Edit?id=${gid}&back=1`)
  await enter('buyPrice', '8')
  await enter('unitPrice', '11.5')
  await input('brand').tap()
  // the form reckons within a second
  await page.clock.runFor(1000)
  await nextFrames(page)
  // The typed 11.5 stands, although the form has had time to reckon a price from 8.
  expect(await prices()).toEqual(['8', '11.5'])
  await button('清空采购价').tap()
  await enter('buyPrice', '6')
  await price('unitPrice').tap()
  // A new purchase price does change the selling price: 6 × 1.5 = 9 replaces 11.5. As this
  // overwrites a figure the user typed himself, the message names both.
  await expect.poll(prices).toEqual(['6', '9'])
  await says('销售价随采购价由 11.5 改为 9')
  // The user has the last word: the 7 typed after the reckoning is what gets stored.
  await enter('unitPrice', '7')
  await fillIn('name', '铜版纸')
  await finish()
  await expect.poll(() => first('T_Product', { name: '铜版纸' })).toMatchObject({ buyPrice: '6', unitPrice: '7' })
})

test('a field that the user empties on a new form stays empty', async () => {
  const { open, tap, field } = office.mine
  await open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  // The default must have arrived before the field is emptied. Otherwise it could be filled in
  // afterwards, and the test would fail for the wrong reason.
  await expect.poll(() => field('type').locator('input').inputValue()).toBe('商品')
  await fillIn('type', '')
  await fillIn('names', '样品')
  // Moving on through other fields gives the form a chance to put the default back; the message
  // shows that the type is still empty.
  await field('remark').click()
  await tap('增加明细')
  await says('请选择类型')
})

/**
 * Pastes by way of the clipboard and the key, so that the page gets a paste event, which a plain
 * fill would not cause. The permissions must be granted before the clipboard is written, and press
 * focuses the field by itself. Text already in the field stays unless it is selected.
 */
async function paste(into: Locator, text: string) {
  const { page } = office.mine
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.evaluate((copied) => navigator.clipboard.writeText(copied), text)
  await into.press('Control+V')
}

test('the user is told when a pasted text is too long for its field', async () => {
  const { open, field } = office.mine
  await open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  const remark = field('remark').locator('textarea')
  await remark.fill('送到后门')
  // The field holds 4 characters and 5 × 10 = 50 are pasted, 54 in all. It takes 50, so the last 4
  // are left out and reported.
  await paste(remark, '请按门铃。'.repeat(10))
  await says('最后4个字没有填入')
  expect(await remark.inputValue()).toHaveLength(50)
})

test('a phone number pasted from an address book is stored without its country code and spaces', async () => {
  const { page, open, field } = office.mine
  await open(`${GROUP}/personnel/staff/Edit?id=${gid}&back=1`)
  const mobile = field('telphone').locator('textarea')
  // 17 characters are pasted for a number of 11 digits. The country code and the spaces are
  // removed on purpose and must not count as text left out, so no such message may appear, even
  // some frames later.
  await paste(mobile, '+86 130 0000 0002')
  await expect.poll(() => mobile.inputValue()).toBe('13000000002')
  await nextFrames(page)
  expect(await page.getByText('没有填入').count()).toBe(0)
})

test('a name that is pasted with a line break does not make a second customer', async () => {
  const { open, field, input } = office.mine
  await office.boss.store('T_groupBook', { nickname: '青禾木行' })
  await open(`${GROUP}/groupBook/Edit?id=${gid}&back=1`)
  // If the line break stayed in the name, it would differ from the stored one and the comparison
  // would miss the duplicate.
  await paste(field('nickname').locator('textarea'), '青禾木行\n')
  // Tapping another field leaves the name, which sets off the check without a save.
  await input('address').tap()
  await says('公司简称 不能重复')
})

test('a form stays open when the answer to its save is lost; saving again stores one record, with the corrections', async () => {
  const { page, open, tap, command, field } = office.mine
  await open(`${GROUP}/structure/Edit?id=${gid}&back=1`)
  await fillIn('structureName', '设计部')
  // TianJia is the action that adds a record. The function returned here ends the loss of answers
  // and is called before the second save.
  const reconnect = await loseAnswers(page, '**/fn/ZSGC', /TianJia/)
  await command('保存')
  await says('没有收到答复，可能已经保存')
  expect(await field('structureName').locator('textarea').inputValue()).toBe('设计部')
  // The code follows the name: 设计部 gives SJB0, and 设计二部 gives SJEB. The second save must renew
  // both in the record that the first one stored.
  expect(await field('structureNumber').locator('textarea').inputValue()).toBe('SJB0')

  await fillIn('structureName', '设计二部')
  reconnect()
  await tap('保存')
  await says('操作已完成')
  // The pattern matches the old and the new name, so a second record from the repeated save would
  // break the comparison, which checks the length of the list as well.
  const stored = await office.boss.find('T_structure', { structureName: { $regex: '设计' } })
  expect(stored).toMatchObject([{ structureName: '设计二部', structureNumber: 'SJEB' }])
})

test('a complaint needs a text but no attachment, is sent once, and closes with thanks', async () => {
  const { page, open, tap, route, field } = office.mine
  await page.goto('/')
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  // fkId is the user complained about; it comes back as user_fid in the stored complaint.
  await open(`/pages/tabbar/tabbar-2/complain/Edit?fkId=${office.clerk.user._id}&back=1`)
  await tap('提交')
  await says('请输入文字描述内容！')
  await expect.poll(() => field('remarks').getAttribute('class')).toContain('is-missing')
  await fillIn('remarks', '总是半夜发广告。')
  await tap('提交')
  await says('提交成功，请等待我们核实处理！')
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  const sent = { type: '1004', name: office.boss.user.nickname, user_fid: office.clerk.user._id }
  // toEqual with a list of one element also proves that the complaint was stored once, although 提交
  // was tapped twice.
  expect(await office.boss.find('T_complain ', {})).toEqual([expect.objectContaining(sent)])
})

test('a user who types on after he has sent a complaint can send it again', async () => {
  const { page, open, tap, dialog } = office.mine
  await page.goto('/')
  await open(`/pages/tabbar/tabbar-2/complain/Edit?fkId=${office.clerk.user._id}&back=1`)
  await fillIn('remarks', '天天打电话。')
  await tap('提交')
  await says('操作已完成！')
  // Typing after the save makes the form unsaved again, so it asks instead of closing.
  await fillIn('remarks', '天天打电话，连周日也打。')
  await dialog().getByText('还没有保存').waitFor()
  await pauseToRead()
  await page.getByRole('button', { name: '继续编辑' }).tap()
  await tap('提交')
  // The pattern fits both texts: the second sending must replace the first and leave one record.
  const sent = () => office.boss.find('T_complain ', { remarks: { $regex: '天天' } })
  await expect.poll(sent).toMatchObject([{ remarks: '天天打电话，连周日也打。' }])
})

test('a sent complaint closes only itself, and not the page that its writer has opened over it', async () => {
  const { page, open, tap, route, shown, errors } = office.mine
  await page.clock.install()
  await open(`/pages/tabbar/tabbar-2/complain/Edit?fkId=${office.clerk.user._id}&back=1`)
  await fillIn('remarks', '总是半夜发广告。')
  await tap('提交')
  await says('提交成功，请等待我们核实处理！')
  await open('/pages/tabbar/tabbar-5/privacy/policyText')
  await shown().getByText('适用范围').first().waitFor()
  // Five seconds pass at once on the page's clock, so that a pending close of the complaint falls
  // due while the policy page lies on top.
  await page.clock.runFor(5000)
  await nextFrames(page)
  expect(await route()).toContain('policyText')
  expect(errors).toEqual([])
})

test('phone numbers are accepted in any notation, and a refused one leaves the stored one in place', async () => {
  const { open, field, route, dialog } = office.mine
  const { store, first } = office.boss
  const _id = await store('T_staff', { name: '韩梅梅', jobNum: '3001', telphone: '13000000002' })
  await open(`${GROUP}/personnel/staff/Edit?_id=${_id}&back=1`)
  const number = field('telphone').locator('textarea')
  await expect.poll(() => number.inputValue()).toBe('13000000002')
  await number.fill('12345')
  // Moving the focus away from the number sets off its check, and the dialog must be closed before
  // the form can be used again.
  await field('name').locator('textarea').focus()
  await dialog().getByRole('button').tap()
  await finish()
  // Saving with the refused number is held back at first: the message warns that another save
  // would clear the stored one, and the user stays on the form to correct it.
  await says('再次保存会清除原来的“13000000002”')
  expect(await route()).toContain('staff/Edit')
  await number.fill('+86 130 0000 0003')
  await finish()
  await expect.poll(route).not.toContain('staff/Edit')
  expect(await first('T_staff', { _id })).toMatchObject({ telphone: '13000000003' })
})

test('unsaved changes of a record survive the end of the app, and a colleague’s changes of the same record stay, too', async () => {
  const { page, open, field, route } = office.mine
  const { store, change, first } = office.boss
  const _id = await store('T_groupBook', { nickname: '云朵烘焙', groupCode: 'YDHB0', address: '一号楼' })
  await open(`${GROUP}/groupBook/Edit?_id=${_id}&back=1`)
  const value = (id: string) => field(id).locator('textarea').inputValue()
  await expect.poll(() => value('nickname')).toBe('云朵烘焙')
  await fillIn('address', '三号楼')
  // The colleague's change comes after the form has loaded, so the form does not show the email
  // yet. After the reload the draft must be laid over the fresh record: the user's address wins,
  // and the email is kept. A draft that restored the whole old record would lose it.
  await change('T_groupBook', _id, { email: 'yd@example.cn' })
  await page.reload()
  await says('已恢复上次没有保存的内容')
  expect([await value('address'), await value('email')]).toEqual(['三号楼', 'yd@example.cn'])
  await finish()
  await expect.poll(route).not.toContain('groupBook/Edit')
  expect(await first('T_groupBook', { _id })).toMatchObject({ address: '三号楼', email: 'yd@example.cn' })
  // a saved form leaves no draft
  await open(`${GROUP}/groupBook/Edit?_id=${_id}&back=1`)
  await expect.poll(() => value('address')).toBe('三号楼')
  // The address looks the same with or without a draft; the absence of the message tells the two
  // apart.
  expect(await page.getByText('已恢复上次').count()).toBe(0)
})

test('unsaved changes of a long delivery survive when the user opens the form again and leaves before it has loaded', async () => {
  const { page, open, field, tap, route } = office.mine
  const { boss } = office
  const supplier_fid = await boss.store('T_groupBook', { nickname: '松风茶居', groupCode: 'SFCJ0' })
  const productId = await boss.store('T_Product', { name: '茶杯', unit: '只', existCount: 60 })
  const detail = Array.from({ length: 60 }, () => ({ productId, quantity: 1, unitPrice: 2, unit: '只' }))
  const { id: _id } = await boss.save('T_outProduct', { supplier: '松风茶居', supplier_fid, names: '寒露', detail })
  const form = () => open(`${GROUP}/production/outProduct/Edit?_id=${_id}&back=1`)
  await form()
  await fillIn('names', '霜降')
  // A blank page ends the app without the back key, so the draft is what remains of the change.
  await page.goto('about:blank')
  const release = await holdRequests(page, '**/fn/ZSGC', new RegExp(`"_id":"${_id}"`))
  // The wait is set up before the form opens, or a quick request could be missed. Awaiting it
  // afterwards makes sure that the user leaves while the form is still loading.
  const asked = page.waitForRequest((request) => Boolean(request.postData()?.includes(_id)))
  await form()
  await asked
  await tap('返回')
  await expect.poll(route).not.toContain('Edit')
  // A form left before its data came has nothing typed in it, but this must not wipe the earlier
  // draft, nor may the late answer do so. The opening that follows checks both.
  release()
  await form()
  await says('已恢复上次没有保存的内容')
  await expect.poll(() => field('names').locator('textarea').inputValue()).toBe('霜降')
})

test('a form begun on Friday is still there on Monday', async () => {
  const { page, open, field } = office.mine
  const form = () => open(`${GROUP}/groupBook/Edit?id=${gid}&back=1`)
  await form()
  await fillIn('username', '白露茶业有限公司')
  await page.goto('about:blank')
  // The page's clock is three days ahead for the second opening, so drafts with a shorter life
  // would be lost here.
  await page.clock.setFixedTime(Date.now() + 3 * DAY)
  await form()
  await says('已恢复上次没有保存的内容')
  await expect.poll(() => field('username').locator('textarea').inputValue()).toBe('白露茶业有限公司')
})

test('saving a record that a colleague has deleted fails, and the user is told why', async () => {
  const _id = await office.boss.store('T_groupBook', { nickname: '谷雨茶行', groupCode: 'GYCH0' })
  await office.mine.open(`${GROUP}/groupBook/Edit?_id=${_id}&back=1`)
  await fillIn('address', '谷雨街')
  // The record is deleted after the form was opened, so the form cannot know of it; the save has
  // to find out.
  await office.boss.remove('T_groupBook', _id)
  await finish()
  await says('记录不存在或已被删除')
})

test('a customer without a short name does not get the name of the user who enters him', async () => {
  await office.mine.open(`${GROUP}/groupBook/Edit?id=${gid}&back=1`)
  // username and nickname are separate fields. If the form filled the empty nickname with the
  // user's own, the save would go through under a wrong name.
  await fillIn('username', '惊蛰茶业有限公司')
  await finish()
  await says('公司简称不能为空')
  expect(await office.boss.find('T_groupBook', { username: '惊蛰茶业有限公司' })).toEqual([])
})

test('a record belongs to the company whose page it was entered on, whichever company was active', async () => {
  const { page, open, tap, card, route, title, field } = office.mine
  const { foundCompany, find } = office.boss
  await foundCompany('青木工坊', { main_bit: '1' })
  // Reads the active company from the title of a tab page. This leaves the current page, so it
  // does not belong in the middle of a form.
  const isActive = async (name: string) => {
    await open('/pages/tabbar/tabbar-3/tabbar-3')
    await expect.poll(title).toBe(name)
  }
  await isActive('青木工坊')
  // the company whose form the user opens does not become the active one
  await open(`${GROUP}/Edit?_id=${gid}&back=1`)
  await expect.poll(() => field('groupname').locator('textarea').inputValue()).toBe('体验集团')
  await isActive('青木工坊')

  await open(`${GROUP}/structure/List?id=${gid}&back=1`)
  await tap('去添加')
  await fillIn('structureName', '木工部')
  await finish()
  await says('操作已完成！')
  // The record must carry gid, the company in the list's address, though 青木工坊 was active when the
  // list was opened.
  expect(await find('T_structure', { gid, structureName: '木工部' })).toHaveLength(1)
  await expect.poll(route).toBe(`${GROUP.slice(1)}/structure/List`)
  await card('木工部').tap()
  const name = () => field('structureName').locator('textarea').inputValue()
  await expect.poll(name).toBe('木工部')
  // When the user opened the departments of 体验集团, the app switched to this company. It stays there after a restart.
  await page.reload()
  await expect.poll(name).toBe('木工部')
  await isActive('体验集团')
})

test('a form is locked from the tap that saves it, however slow the network; the back key ends the waiting', async () => {
  const { page, open, field, route, shown } = office.mine
  const { store, first } = office.boss
  const supplier_fid = await store('T_groupBook', { nickname: '溪山茶寮', groupCode: 'XSCL0' })
  const sold = { supplier: '溪山茶寮', supplier_fid, detail: [] }
  const _id = await store('T_outProduct', { ...sold, names: '慢线' })
  await page.goto('/')
  await expect.poll(route).toBe('pages/tabbar/tabbar-1/tabbar-1')
  await open(`${GROUP}/production/outProduct/Edit?_id=${_id}&back=1`)
  const remark = field('remark').locator('textarea')
  await remark.tap()
  // The empty function is a start value; the Promise replaces it with its resolve at once, as an
  // executor runs synchronously.
  let answer = () => {}
  const slow = new Promise<void>((resolve) => (answer = resolve))
  // Holds requests to the server until answer is called. The route is added after the form was
  // tapped, so requests sent before that are not held.
  await page.route('**/fn/**', async (one) => {
    await slow
    await one.continue()
  })
  await remark.pressSequentially('1')
  await finish()
  await page.locator('.van-toast__loading').waitFor()
  // The key goes to whatever has the focus. A locked form must not take it, or the screen would
  // show text that the running save does not contain.
  await page.keyboard.type('2')
  expect(await remark.inputValue()).toBe('1')
  // The back key takes away the loading sign but neither leaves the page nor unlocks the form, for
  // the save is still under way.
  await page.goBack()
  await expect.poll(() => page.locator('.van-toast__loading:visible').count()).toBe(0)
  expect(await shown().locator('.edit-master').getAttribute('inert')).not.toBeNull()
  answer()
  await says('操作已完成！')
  expect(await first('T_outProduct', { _id })).toMatchObject({ remark: '1' })
  await expect.poll(route).not.toContain('outProduct/Edit')
})

test('a user opens another page just before his saved form closes: he gets there, however slowly that page loads', async () => {
  const { page, open, tap, field, route } = office.mine
  const { store } = office.boss
  const supplier_fid = await store('T_groupBook', { nickname: '竹溪茶舍', groupCode: 'ZXCS0' })
  const _id = await store('T_outProduct', { supplier: '竹溪茶舍', supplier_fid, detail: [] })
  // The clock is installed first so that it can be stopped below. pauseAt moves it forward and not
  // back, so its target is set ten seconds beyond the test's own time.
  await page.clock.install()
  await open(`${GROUP}/production/outProduct/Edit?_id=${_id}&back=1`)
  await field('names').waitFor()
  // The form is on the screen already. From here on requests for assets are held, and with them
  // the code of the page that the user opens next.
  const release = await holdRequests(page, '**/assets/**')
  await fillIn('names', '快手')
  // the clock stands still: the saved form does not close yet
  await page.clock.pauseAt(Date.now() + 10_000)
  await finish()
  await says('操作已完成！')
  await tap('增加明细')
  // This second lets the closing of the saved form fall due while the list is still loading; it
  // must not undo the user's move.
  await page.clock.runFor(1000)
  await page.clock.resume()
  release()
  await expect.poll(route).toContain('product/List')
  // Another second catches a close that was put off until the list had arrived.
  await page.clock.runFor(1000)
  await nextFrames(page)
  expect(await route()).toContain('product/List')
})

test('a user who types on before his saved form has closed may stay and save again', async () => {
  const { page, open, field } = office.mine
  const { store, first } = office.boss
  const _id = await store('T_groupBook', { nickname: '竹溪布行', groupCode: 'ZXBH0' })
  await page.clock.install()
  await open(`${GROUP}/groupBook/Edit?_id=${_id}&back=1`)
  await field('address').waitFor()
  await fillIn('address', '一街')
  // the clock stands still: the saved form does not close yet
  await page.clock.pauseAt(Date.now() + 10_000)
  await finish()
  await says('操作已完成！')
  await fillIn('address', '二街')
  // As the clock runs on, the closing falls due, but the form holds a change newer than the save,
  // so it asks first.
  await page.clock.resume()
  await page.getByRole('button', { name: '继续编辑' }).tap()
  await finish()
  // Polled, because the record holds 一街 from the first save until the second has been carried out.
  await expect.poll(() => first('T_groupBook', { _id })).toMatchObject({ address: '二街' })
})

test('unsaved changes of the user’s resume survive the end of the app', async () => {
  const { page, open, field } = office.mine
  const { ask, user } = office.boss
  // The resume is created by a plain request. The form is opened with the user's id in EditId, not
  // with the id of the record.
  await ask({ tbname: 'T_resume', M_action: 'TianJia', contentObj: { name: '韩梅', address: '一街' } })
  await open(`/pages/tabbar/tabbar-5/resume/Edit?EditId=${user._id}&back=1`)
  const address = field('address').locator('textarea')
  await expect.poll(() => address.inputValue()).toBe('一街')
  await address.fill('二街')
  // The database still holds 一街, so 二街 after the reload can come from the draft alone.
  await page.reload()
  await says('已恢复上次没有保存的内容')
  expect(await address.inputValue()).toBe('二街')
})
