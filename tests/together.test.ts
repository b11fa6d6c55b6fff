/** Several colleagues, or one user in two windows, work on a company's books at the same moment. */
import { expect, test } from 'vitest'
import { chooseFiles, loseAnswers } from './browser.ts'
import { pullAndRead } from './hands.ts'
import { signInTo, gid, GROUP, useOffice } from './office.ts'
import { readSettings } from '#cloud/settings.ts'

const { administrator: founder } = readSettings()
const office = useOffice({ books: true })

async function colleague(address: string) {
  const phone = await office.clerk.phone()
  await phone.open(`${GROUP}/${address}`)
  return phone
}

test('a delivery stays in the company in which it was begun, although its user opens another company in another window', async () => {
  const { boss, mine } = office
  const other = await boss.foundCompany('乙公司')
  await boss.store('T_groupBook', { nickname: '白鹭茶行', groupCode: 'BLCH0' })
  await mine.open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  await mine.field('supplier').click()
  await mine.shown().getByText('白鹭茶行').first().click()
  await mine.input('names').fill('两家公司')

  // A window of the same context shares its localStorage with the first, so whatever the app keeps
  // there about the open company changes for both.
  const window = await mine.page.context().newPage()
  await window.goto(`/#${GROUP}/structure/List?id=${other}&back=1`)
  await window.getByText('董事会').first().waitFor()
  // The refused token makes the save below fail, so the delivery also has to survive a new sign-in
  // before it is sent.
  await window.evaluate(() => localStorage.setItem('app:uni_id_token', '"ended"'))
  await window.close()

  await mine.finish()
  await mine.signIn(founder)
  await expect.poll(() => mine.input('names').inputValue()).toBe('两家公司')
  await mine.finish()
  await mine.says('操作已完成！')
  // `gid` is the company of the first window; `other` here would mean that the second window had
  // decided.
  expect(await boss.first('T_outProduct', { names: '两家公司' })).toMatchObject({ gid, supplier: '白鹭茶行' })
})

test('a reloaded page stays in its company, although the user has opened another company in another window', async () => {
  const { boss, mine } = office
  const supplier_fid = await boss.store('T_groupBook', { nickname: '晨露花房', groupCode: 'CLHF0' })
  const delivery = { supplier: '晨露花房', supplier_fid, names: '花盒', dueAmount: 20 }
  const _id = await boss.store('T_outProduct', delivery)
  await boss.store('T_outDetail', { sid: _id, name: '花盒' })
  const other = await boss.foundCompany('丙公司')
  // None of the three addresses names a company: they carry the id of a delivery or a customer.
  // Each is paired with a reader for the text that must be there both before and after the reload.
  for (const [address, shows] of [
    [`production/outProduct/Edit?_id=${_id}&back=1`, () => mine.input('names').inputValue()],
    [`finance/inMoney/noEndDetail?supplierId=${supplier_fid}&back=1`, () => mine.card('花盒').textContent()],
    [`production/outProduct/detail/List?ListSid=${_id}&back=1`, () => mine.card('花盒').textContent()],
  ] as const) {
    await mine.open(`${GROUP}/${address}`)
    await expect.poll(shows).toContain('花盒')
    // Stands in for the other window: the storage now names the other company, and the reload
    // makes the app start with that.
    await mine.page.evaluate((gid) => localStorage.setItem('app:activeGrInd', JSON.stringify(gid)), other)
    await mine.page.reload()
    await expect.poll(shows).toContain('花盒')
  }
})

// Each row gives the action for the title, the table, the place of the form, the label and the id
// of the number, and the rest of the record. The number begins at 100 in both.
test.each([
  ['takes stock', 'T_Product', 'production/product', '存量', 'existCount', { name: '盘点纸', isStatistics: '1' }],
  ['corrects a loan', 'T_lendMoney', 'finance/lendMoney', '借款金额', 'amount', { supplier: '沈秋分', cause: '搬家' }],
])('a user who %s is told what a colleague has changed meanwhile', async (_, tbname, place, title, id, record) => {
  const { boss, clerk, mine } = office
  const _id = await boss.store(tbname, { ...record, type: '预支工资', [id]: 100 })
  const amount = async () => Number((await boss.first(tbname, { _id }))![id])
  await mine.open(`${GROUP}/${place}/Edit?_id=${_id}&back=1`)
  // The form has to hold 100 before the colleague stores 95, or there would be no difference to
  // tell.
  await expect.poll(() => mine.input(id).inputValue()).toBe('100')
  await clerk.change(tbname, _id, { [id]: 95 })
  await mine.input(id).fill('98')
  await mine.finish()
  await mine.dialog().getByText(`${title}已由100变为95，请核对`).waitFor()
  await mine.answer('返回核对')
  // The first save has stored nothing. Had the user's difference, 98 − 100 = −2, been applied to
  // the colleague's 95, the amount would be 93 here.
  expect(await amount()).toBe(95)
  await mine.input(id).fill('93')
  await mine.finish()
  // 93 is stored as typed. Taken as a difference from 100 it would have given 95 − 7 = 88.
  await expect.poll(amount).toBe(93)
})

test('an article that is deleted while a delivery is open keeps its name there', async () => {
  const { boss, mine } = office
  // goods that have moved last are offered first
  const _id = await boss.store('T_Product', { name: '绝版卡', unit: '张', unitPrice: 2, moved_time: 2e12 })
  await boss.store('T_groupBook', { nickname: '昙花行', groupCode: 'THH00' })
  await mine.open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  await mine.field('supplier').click()
  await mine.shown().getByText('昙花行').first().click()
  await mine.tap('增加明细')
  await mine.card('绝版卡').locator('.van-stepper__plus').click()
  await mine.tap('确定')
  await mine.input('names').fill('绝版')
  // The article goes after it has been put on the delivery and before the save, so the form holds
  // a line whose article no longer exists.
  await boss.remove('T_Product', _id)
  await mine.finish()
  await mine.says('存量没有变动')
  const voucher = (await boss.first('T_outProduct', { names: '绝版' }))!
  // A blank page ends the running app, so that the voucher is loaded anew and not shown from the
  // memory of the form just saved.
  await mine.page.goto('about:blank')
  await mine.open(`${GROUP}/production/outProduct/Edit?_id=${voucher._id}&back=1`)
  const line = mine.shown().locator('.field-line').first()
  await expect.poll(() => line.textContent()).toContain('绝版卡')
  expect(await line.textContent()).not.toContain('引用ID')
})

test('if two colleagues enter the same customer, the one who saves second reads that this customer exists already', async () => {
  const { boss, mine } = office
  const his = await colleague(`groupBook/Edit?id=${gid}&back=1`)
  await mine.open(`${GROUP}/groupBook/Edit?id=${gid}&back=1`)
  for (const phone of [mine, his]) {
    // The wait begins before the typing, since an answer that came earlier than the wait would be
    // missed. Both users pass this check before either saves.
    const told = phone.page.waitForResponse((reply) => Boolean(reply.request().postData()?.includes('双喜')))
    await phone.input('nickname').fill('双喜')
    await phone.input('nickname').blur()
    // the server has told this user that the name is free
    await told
  }
  await mine.finish()
  await mine.says('操作已完成！')
  await his.finish()
  await expect.poll(() => his.page.textContent('body')).toMatch(/双喜 已存在，不能重复|公司简称 不能重复/)
  expect(await boss.find('T_groupBook', { nickname: '双喜' })).toHaveLength(1)
})

test('if two open forms give two new workers the same number, the user who saves second reads which number his worker gets instead', async () => {
  const { boss, mine } = office
  const second = await (await signInTo(office.server.address, founder)).phone()
  for (const phone of [mine, second]) {
    await phone.open(`${GROUP}/personnel/staff/Edit?id=${gid}&back=1`)
    await phone.input('name').fill(phone === mine ? '甲一' : '乙二')
    await phone.input('address').fill('一街')
    await phone.input('address').blur()
    // The number is filled in by the app. As neither worker is stored yet, both forms get the same
    // one.
    await expect.poll(() => phone.input('jobNum').inputValue()).not.toBe('')
  }
  const shown = await second.input('jobNum').inputValue()
  expect(await mine.input('jobNum').inputValue()).toBe(shown)
  await mine.finish()
  await mine.says('操作已完成！')
  await second.finish()
  await second.dialog().getByText(`工号 ${shown} 已被使用，改为`).waitFor()
  const [one, two] = [await boss.first('T_staff', { name: '甲一' }), await boss.first('T_staff', { name: '乙二' })]
  expect(one!.jobNum).toBe(shown)
  expect(await second.dialog().textContent()).toContain(two!.jobNum)
})

test('a user loses nothing that he has typed into a delivery if a colleague saves the same delivery first', async () => {
  const { boss, mine } = office
  const { _id } = (await boss.first('T_outProduct', { gid, used: { $ne: 1 }, supplier: '橙子玩具' }))!
  const address = `production/outProduct/Edit?_id=${_id}&back=1`
  const his = await colleague(address)
  await mine.open(`${GROUP}/${address}`)
  await his.input('names').fill('他的名称')
  await mine.input('names').fill('我的名称')
  await mine.input('remark').fill('我的备注')
  await his.finish()
  await his.says('操作已完成！')
  await mine.finish()
  await mine.answer('重新载入')
  // `names` was changed by both, so the dialog sets the two values side by side; `remark` was
  // changed by one user only and has to be kept as well.
  await mine.dialog().getByText('您的是“我的名称”，对方的是“他的名称”').waitFor()
  await mine.answer('确定')
  // Reloading and confirming only settle the form; the delivery is stored by this save.
  await mine.finish()
  await mine.says('操作已完成！')
  expect(await boss.first('T_outProduct', { _id })).toMatchObject({ names: '我的名称', remark: '我的备注' })
})

test('a new delivery is stored only once, even if the server’s answer is lost and a colleague changes the delivery before the user saves again', async () => {
  const { boss, mine } = office
  const nickname = '苍耳书店'
  await boss.store('T_groupBook', { nickname, groupCode: 'CESD0' })
  await boss.store('T_Product', { name: '信笺', unit: '张', unitPrice: 2, moved_time: 2e12 })
  await mine.open(`${GROUP}/production/outProduct/Edit?id=${gid}&back=1`)
  await mine.field('supplier').click()
  await mine.shown().getByText(nickname).first().click()
  await mine.tap('增加明细')
  await mine.card('信笺').locator('.van-stepper__plus').click()
  await mine.tap('确定')
  await mine.input('names').fill('失联')
  // Only the answers of `setSave` are lost, and this begins before the save, whose request still
  // reaches the server.
  const reconnect = await loseAnswers(mine.page, '**/fn/setSave')
  await mine.finish()
  await mine.says('没有收到答复，可能已经保存')
  // Finding the delivery here shows that the save had its effect though the app heard nothing. The
  // colleague's remark then makes the stored record differ from the one that was sent.
  const { _id } = (await boss.first('T_outProduct', { supplier: nickname }))!
  await boss.change('T_outProduct', _id, { remark: '加急' })
  await mine.input('names').fill('又回来')
  reconnect()
  await mine.finish()
  await mine.answer('重新载入')
  await mine.answer('确定')
  await mine.finish()
  const stored = () => boss.find('T_outProduct', { supplier: nickname })
  // One element in the expected array means exactly one delivery, with the id of the first save.
  // The name comes from the user, the remark from the colleague, and the amount is 1 piece × 2.
  await expect.poll(stored).toMatchObject([{ _id, names: '又回来', remark: '加急', amount: 2 }])
  expect(await boss.find('T_outDetail', { sid: _id })).toHaveLength(1)
})

test('two windows keep two drafts of a new delivery', async () => {
  const { mine } = office
  const address = `/#${GROUP}/production/outProduct/Edit?id=${gid}&back=1`
  const names = (page: typeof mine.page) => page.locator('.page:visible [data-field=names] textarea')
  await mine.page.goto(address)
  await names(mine.page).fill('第一份')
  const second = await mine.page.context().newPage()
  await second.goto(address)
  await names(second).waitFor()
  // Both windows have the same address and the same storage, yet the second starts empty.
  expect(await names(second).inputValue()).toBe('')
  await names(second).fill('第二份')
  // The reload wipes the memory of the first window after the second has typed its own draft. The
  // first must still get back 第一份 and not the draft written last.
  await mine.page.reload()
  await expect.poll(() => names(mine.page).inputValue()).toBe('第一份')
})

test('a user who opens a contact in a second window keeps the unsaved changes that he made in the first', async () => {
  const { boss, mine } = office
  const _id = await boss.store('T_groupBook', { nickname: '秋水纸行', groupCode: 'QSZH0', address: '一号楼' })
  const address = `/#${GROUP}/groupBook/Edit?_id=${_id}&back=1`
  const street = (page: typeof mine.page) => page.locator('.page:visible [data-field=address] textarea')
  await mine.page.goto(address)
  await street(mine.page).fill('三号楼')
  await mine.page.evaluate(() => {
    Object.defineProperty(document, 'visibilityState', { value: 'hidden' })
    // The app is told that its window went into the background, which is its last chance to keep
    // the draft.
    document.dispatchEvent(new Event('visibilitychange'))
    // from here on the app hears no event when the phone closes this window
    addEventListener('visibilitychange', (event) => event.stopPropagation(), true)
  })
  const second = await mine.page.context().newPage()
  await second.goto(address)
  // While the first window is open, its draft stays its own, and the second shows the stored
  // address.
  await expect.poll(() => street(second).inputValue()).toBe('一号楼')
  await second.locator('.page:visible').getByRole('button', { name: '返回', exact: true }).tap()
  await street(second).waitFor({ state: 'detached' })
  await mine.page.close()
  // With the first window gone, its draft passes to the window that opens the contact next.
  await second.goto(address)
  await expect.poll(() => street(second).inputValue()).toBe('三号楼')
})

/** Gives the clerk another position, and returns the one that he had. */
async function givePosition(position_fid: string): Promise<string> {
  const { boss, clerk } = office
  const staff = (await boss.first('T_staff', { name_fid: clerk.user._id, gid }))!
  const { jobName } = (await boss.first('T_position', { _id: position_fid, gid }))!
  // Id and name of the position are stored side by side, so both change together. `staff` was read
  // before this and still holds the old id, which the caller needs to undo the change.
  await boss.change('T_staff', staff._id, { position_fid, position: jobName })
  return staff.position_fid
}

test('a user who gets another position has its rights after he pulls a page down', async () => {
  const worker = (await office.boss.first('T_position', { jobName: '员工', gid }))!
  const before = await givePosition(worker._id)
  const his = await colleague(`production/outProduct/List?id=${gid}&back=1`)
  // a page that has just opened takes no touch yet
  await his.shown().locator('.record-card').first().tap({ trial: true })
  // The card above could be reached, so the page is complete enough for a missing button to mean a
  // missing right.
  expect(await his.button('去添加').count()).toBe(0)
  // His page stays open while the old position comes back, so the button has to come through the
  // pull.
  await givePosition(before)
  await expect
    .poll(
      pullAndRead(his.page, () => his.button('去添加').count()),
      { interval: 1000 },
    )
    .toBe(1)
})

test('a worker whose position lets him ask for leave finds the form and sends it', async () => {
  const { boss, clerk, mine } = office
  const position = (await boss.first('T_position', { jobName: '员工', gid }))!
  const staff = (await boss.first('T_staff', { name_fid: clerk.user._id, gid }))!
  const before = await givePosition(position._id)
  const his = await clerk.phone()
  await his.page.goto('/')
  await his.page.getByRole('tab', { name: '工作台' }).tap()
  await his.shown().getByText('人事', { exact: true }).first().tap()
  await his.shown().getByText('请假', { exact: true }).first().tap()
  await his.tap('去添加')
  await expect.poll(() => his.input('supplier').inputValue()).toBe(staff.name)
  await his.input('cause').fill('看牙')
  await his.finish()
  await his.says('操作已完成！')
  expect(await boss.first('T_holiday', { cause: '看牙' })).toMatchObject({ supplier_fid: staff._id })
  // The clerk gets his old position back, since other tests work with him too.
  await givePosition(before)
  expect(mine.errors).toEqual([])
})

test('if two colleagues each add a contact person or a file to the same record at the same time, both additions are stored', async () => {
  const { boss, mine } = office
  const partner = { nickname: '合欢行', username: '合欢花行', groupCode: 'HHHH0' }
  const _id = await boss.store('T_groupBook', { ...partner, liaisons: [{ name: '甲' }] })
  const staff = await boss.store('T_staff', { name: '贺一', jobNum: '7001', state: '1', files: [] })
  const his = await boss.phone()
  for (const phone of [mine, his]) await phone.open(`${GROUP}/groupBook/Edit?_id=${_id}&back=1`)
  for (const [phone, name] of [
    [mine, '乙'],
    [his, '丙'],
  ] as const) {
    await phone.tap('增加联络人')
    await phone.field('liaisons').locator('fieldset').last().locator('textarea').first().fill(name)
  }
  // One saves after the other, but both forms were opened before, so the second form knows nothing
  // of the first save. Both then open the staff record before either adds a file.
  for (const phone of [mine, his]) {
    await phone.finish()
    await phone.says('操作已完成！')
    await phone.page.goto('about:blank')
    await phone.open(`${GROUP}/personnel/staff/Edit?_id=${staff}&back=1`)
  }
  const { liaisons } = (await boss.first('T_groupBook', { _id }))!
  // 乙 was saved first, and still 丙 stands before it: the second save puts its addition right
  // behind 甲, the last entry its form knew.
  expect(liaisons.map(({ name }: { name: string }) => name)).toEqual(['甲', '丙', '乙'])

  for (const [phone, name] of [
    [mine, '合同.txt'],
    [his, '证书.txt'],
  ] as const) {
    const file = { name, mimeType: 'text/plain', buffer: Buffer.from(name) }
    await chooseFiles(phone.page, () => phone.tap('上传文件'), [file])
    await phone.shown().locator('.files-row', { hasText: name }).waitFor()
  }
  for (const phone of [mine, his]) {
    await phone.finish()
    await phone.says('操作已完成！')
  }
  const { files } = (await boss.first('T_staff', { _id: staff }))!
  expect(files.map(({ name }: { name: string }) => name).sort()).toEqual(['合同.txt', '证书.txt'])
})
