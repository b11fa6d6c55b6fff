/** A clerk settles the wages of a month, though he may see neither punches, wage schemes nor piece work. */
import { setTimeout as pause } from 'node:timers/promises'
import type { Route } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { chinaParts, chinaTime, DAY, now } from '#model/clock.ts'
import { readSettings } from '#cloud/settings.ts'
import type { Doc } from '#model/request.ts'
import { rights } from '../scripts/demo/rights.ts'
import { lastMonth } from '../scripts/demo/time.ts'
import { startTerminal } from '../scripts/terminal/index.ts'
import { chooseFiles, holdRequests } from './browser.ts'
import type { Phone } from './browser.ts'
import { pauseToRead } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'

/**
 * The tests share this office and build on each other: the first one stores the pay run that later
 * ones look up, and another stores a second run. In a different order, or run alone, they would
 * find other data.
 */
const office = useOffice()
/**
 * Day 1 adds nothing to the start of last month, and lower numbers reach further back: at(-90, 9)
 * is 91 days before that start, plus 9 hours. `lastMonth()` is asked on each call, so the result
 * moves when a new month begins.
 */
const at = (day: number, hour: number, minute = 0) =>
  lastMonth().start + (day - 1) * DAY + (hour * 60 + minute) * 60_000

/**
 * The tests settle the wages of last month, so no new month may begin while they run. If one begins within these
 * milliseconds, the tests wait for it.
 */
const TOO_SHORT = 300_000
/**
 * The state of a worker who gets no line when a pay run fills itself, but whom a user can still
 * add by hand. The tests below rely on both.
 */
const HAS_LEFT = '3'

beforeAll(async () => {
  const { year, month } = chinaParts(now())
  const left = chinaTime(year, month + 1) - now()
  // After the pause, last month is the month that has just ended. The dates stored below come from
  // `at`, so the pause must stand before the first of them.
  if (left < TOO_SHORT) await pause(left)

  const { store, first, change } = office.boss
  // The tables that the clerk may not read get an explicit `look: false`, while their other flags
  // stay as `rights` returns them. The settlement must still work out his colleagues' pay from
  // these tables.
  const hidden = rights({ none: '考勤数据 考勤班次 待遇 其它待遇 记工' }).map(({ permission: none, ...entry }) => ({
    ...entry,
    permission: { ...none, look: false },
  }))
  const permission = [...rights({ 'look add edit': '考勤 结算', look: '员工 部组' }), ...hidden]
  const { _id: clerk, position_fid } = (await first('T_staff', { name_fid: office.clerk.user._id }))!
  // The clerk's date is moved to before the settled month, like those of the two workers, because
  // his pay for the whole month is part of the total checked below.
  await change('T_staff', clerk, { up_time: at(-90, 9) })
  await change('T_position', position_fid, { permission })

  // The sums below rest on this salary: a whole month gives 3000, and a typed number of days gives
  // 100 for each day.
  const wage_fid = await store('T_wage', { name: '计件岗', salary: 3000, minSalary: 2000 })
  const shift = (await first('T_attClass', { name: '早班' }))!
  const job = { jobName: '糊盒工', wage_fid, attendance: shift.name, attendance_fids: [shift._id] }
  const worker = await store('T_position', job)
  const people: Doc[] = [
    { name: '沈秋分', jobNum: '0021', position: '糊盒工', position_fid: worker, up_time: at(-90, 9), state: '1' },
    { name: '罗惊蛰', jobNum: '0022', position: '糊盒工', position_fid: worker, up_time: at(-90, 9), state: HAS_LEFT },
  ]
  const _id = await store('T_staff', people[0]!)
  await store('T_staff', people[1]!)
  // Two punches on each of three days must come out as 3 days on the attendance sheet. The punches
  // hold the job number as the number 21, while the staff record holds the text '0021'.
  for (const day of [2, 3, 4]) {
    await store('T_attData', { jobNum: 21, name: '沈秋分', attTime: at(day, 7, 52) })
    await store('T_attData', { jobNum: 21, name: '沈秋分', attTime: at(day, 12, 3) })
  }
  // Piece work is paid on top of the salary, so this worker's line comes to 3000 + 250.5 = 3250.5.
  // The record is tied to him by the id kept above, and its date falls within the settled month.
  await store('T_work', {
    supplier: '沈秋分',
    supplier_fid: _id,
    type: '自定义',
    names: '礼盒',
    dueAmount: 250.5,
    register_date: at(9, 10),
  })
})

/** Begins an attendance sheet or a pay run. Its lines are the same, whichever department is chosen. */
async function begin({ open, shown, field, card }: Phone, directory: string, column: string) {
  await open(`${GROUP}/${directory}/Edit?id=${gid}&back=1`)
  await field(column).click()
  await card('总经办').first().click()
  // The lines are filled in after the choice of a department. Callers may count lines or open one
  // only when the first is there.
  await shown().locator('.field-line').first().waitFor()
}

test('a clerk makes the attendance sheet of a month, then the pay run, and prints it', async () => {
  const phone = await office.clerk.phone()
  const { page, shown, field, command, route } = phone
  const printed: string[] = []
  const switchOff = await startTerminal({
    ...readSettings().administrator,
    address: office.server.address,
    name: '办公室',
    print: (paper) => void printed.push(paper),
  })
  const line = (name: string) => shown().locator('.field-line', { hasText: name })

  await begin(phone, 'personnel/attendance', 'supplier')
  await line('沈秋分').getByText('达标天数：3').waitFor()
  // One line means that neither the worker who has left nor the clerk, who has no punches, is on
  // the sheet.
  expect(await shown().locator('.field-line').count()).toBe(1)
  await command('保存')
  await page.getByRole('button', { name: '不打印' }).tap()
  // The app must have left the attendance form before `begin` opens the next one. The sheet has to
  // be stored by then, too, as the pay run takes its 3 days of work from the month's attendance.
  await expect.poll(route).not.toContain('attendance')

  await begin(phone, 'finance/salary', 'structure')
  await line('沈秋分').getByText('应发：3250.5').waitFor()
  expect(await line('罗惊蛰').count()).toBe(0)
  // the clerk has never clocked in, and is paid for the whole month: the sum below includes his pay
  await page.getByText(/^开工3天，出勤0天，按整月计薪：\S+$/).waitFor()
  await page.getByRole('button', { name: '知道了' }).tap()
  // The pay run shows 3 days, but pays the whole month. If the clerk types another number, each day is paid at 100.
  // If he types 3 again, the line shows the pay for the whole month, as before.
  for (const [days, pay] of [
    ['6', '850.5'],
    ['3', '3250.5'],
  ] as const) {
    // With 6 days the line pays 6 × 100 + 250.5 = 850.5. Going back to 3 must give 3250.5 and not
    // 3 × 100 + 250.5 = 550.5, since 3 is the number that stands for the whole month here.
    await line('沈秋分').click()
    await field('bubbDays').locator('input').fill(days)
    await command('确定')
    await line('沈秋分').getByText(`应发：${pay}`).waitFor()
  }
  await line('沈秋分').click()
  // Clicking into the days without changing them must not count as typing a number. With the
  // benefit of 100 the line then stays at 3000 + 250.5 + 100 = 3350.5; paid by the day it would
  // drop to 650.5.
  await field('bubbDays').locator('input').click()
  await field('boon').locator('input').fill('100')
  // the field opens the keyboard for text: deductions are negative, and an iPhone's keyboard for numbers has no minus
  expect(await field('lend').locator('input').getAttribute('inputmode')).toBe('text')
  await expect.poll(() => field('amount').locator('input').inputValue()).toBe('3350.5')
  await command('确定')
  // The same field name now means the total of the run, as 确定 has closed the line: 3350.5 for the
  // worker and 3000 for the clerk. A discount of 0.5 then leaves 6350 due.
  await expect.poll(() => field('amount').locator('input').inputValue()).toBe('6350.5')
  await field('discount').locator('input').fill('0.5')
  await command('保存')
  await page.getByRole('button', { name: '激光打印机' }).tap()
  await expect.poll(() => printed.length).toBe(1)
  for (const text of ['沈秋分', '250.5', '3350.5']) expect(printed[0]).toContain(text)
  const [run] = await office.boss.find('T_salary', {})
  expect(run).toMatchObject({ amount: 6350.5, dueAmount: 6350 })
  switchOff()
})

test('when a clerk enters days of work on a stored pay run, the pay changes, even if the wage scheme is still loading', async () => {
  const [run] = await office.boss.find('T_salary', {})
  // Neither round saves the run, so it keeps its 6350 for the tests that follow. The expected pay
  // is 15 × 100 + 250.5 + 100 = 1850.5 for the first worker and 10 × 100 = 1000 for the second.
  for (const [name, phone, days, pay] of [
    // with 250.5 for piece work and a benefit of 100
    ['沈秋分', await office.clerk.phone(), '15', '1850.5'],
    ['罗惊蛰', office.mine, '10', '1000'],
  ] as const) {
    const { page, open, shown, field, card, tap, command } = phone
    const line = shown().locator('.field-line', { hasText: name })
    await open(`${GROUP}/finance/salary/Edit?_id=${run!._id}&back=1`)
    await shown().locator('.field-line').first().waitFor()
    // The hold must be in place before the line opens, or the wage scheme could arrive before the
    // days are typed. It ends only after 确定, so the pay has to be worked out once the scheme is
    // there.
    const release = await holdRequests(page, '**/fn/ZSGC', /"tbname":"T_wage"/)
    // `count()` answers at once without waiting, which is why the lines must be on the page by
    // now. The first worker has a line to open; the one who has left must be added.
    if (await line.count()) await line.click()
    else {
      await tap('增加明细')
      await card(name).click()
    }
    await field('bubbDays').locator('input').fill(days)
    await command('确定')
    release()
    await line.getByText(`应发：${pay}`).waitFor()
  }
})

test('if the wage scheme does not load, a pay line keeps its days and its pay, and the clerk can try again', async () => {
  const { page, open, shown, field, card, tap, command, says } = office.mine
  const [run] = await office.boss.find('T_salary', {})
  await open(`${GROUP}/finance/salary/Edit?_id=${run!._id}&back=1`)
  await shown().locator('.field-line').first().waitFor()
  await tap('增加明细')
  await card('罗惊蛰').click()
  const days = field('bubbDays').locator('input')
  // `fallback` hands other requests to handlers registered earlier, or to the network if there are
  // none. A request without a body takes this way too, since `postData()` is then null.
  const loseScheme = async (route: Route) =>
    route.request().postData()?.includes('"tbname":"T_wage"') ? route.abort() : route.fallback()
  await page.route('**/fn/ZSGC', loseScheme)
  const release = await holdRequests(page, '**/fn/ZSGC', /"tbname":"T_wage"/)
  await days.fill('10')
  await command('确定')
  release()
  await says('待遇 加载失败')
  // The typed 10 must not stay beside a pay that was not worked out from it, so the field returns
  // to 0. The line stays open for another try.
  await expect.poll(() => days.inputValue()).toBe('0')
  // Naming the handler removes just this one and leaves others on the same address alone. The
  // second try must then fetch the scheme again to reach 10 × 100 = 1000.
  await page.unroute('**/fn/ZSGC', loseScheme)
  await days.fill('10')
  await command('确定')
  await shown().locator('.field-line', { hasText: '罗惊蛰' }).getByText('应发：1000').waitFor()
})

test('a user who settles a month for the second time is told of the first', async () => {
  const { page, open, shown, field, card, command, route } = office.mine
  // The question quotes what is due on the first run, 6350 after the discount, and not its amount
  // of 6350.5.
  const question = page.getByText(/^\d{4}-\d\d已有结算JS\d{8}，共6350元。再存一份会重复计算，是否继续？$/)
  const runs = async () => (await office.boss.find('T_salary', {})).length
  await open(`${GROUP}/finance/salary/Edit?id=${gid}&back=1`)
  const waits = shown().getByText('选择部组名称后，自动生成全体员工的工资')
  await waits.waitFor()
  await field('structure').click()
  await card('总经办').first().click()
  await shown().locator('.field-line').first().waitFor()
  expect(await waits.count()).toBe(0)
  await page.getByRole('button', { name: '知道了' }).tap()
  for (const [answer, expected] of [
    ['取消', 1],
    ['确定', 2],
  ] as const) {
    await command('保存')
    await question.waitFor()
    await page.getByRole('button', { name: answer }).tap()
    // The question must be gone before the next round, or the second `waitFor` could find the old
    // one. After 取消 the count is still 1; after 确定 a second run is stored.
    await question.waitFor({ state: 'hidden' })
    await expect.poll(runs).toBe(expected)
  }
  await page.getByRole('button', { name: '不打印' }).tap()
  await expect.poll(route).not.toContain('salary')
})

test('a clerk who may see pay runs, but no staff records, reads the names on a pay run; if he may not see pay runs, no menu shows them', async () => {
  const { first, change } = office.boss
  const { position_fid } = (await first('T_staff', { name_fid: office.clerk.user._id }))!
  const allow = (levels: Record<string, string>) => change('T_position', position_fid, { permission: rights(levels) })
  const staff = { tbname: 'T_staff', cnName: '员工', permission: { look: false, add: false, edit: false, del: false } }
  const [run] = await office.boss.find('T_salary', {})
  // The position's permissions are replaced as a whole, and the staff entry denies looking
  // explicitly. The names must therefore show on the pay run without the right to read staff
  // records.
  await change('T_position', position_fid, { permission: [...rights({ 'look edit': '结算 财务' }), staff] })
  const { open, shown, page, field } = await office.clerk.phone()
  const line = shown().locator('.field-line', { hasText: '沈秋分' })
  await open(`${GROUP}/finance/salary/Edit?_id=${run!._id}&back=1`)
  await line.waitFor()
  expect(await shown().getByText('引用ID').count()).toBe(0)
  await line.click()
  await field('productId').getByText('沈秋分').waitFor()

  await allow({ 'look edit': '财务 人事 收款' })
  // The rights have changed while the clerk has the app open, so the page is loaded again before
  // the menu is checked.
  await page.goto('/')
  await open(`${GROUP}/finance/menu?id=${gid}`)
  // An entry that he may see is awaited first. Without it, a count of 0 would also pass on a menu
  // that has not loaded yet.
  await shown().getByText('收款').first().waitFor()
  expect(await shown().getByText('结算').count()).toBe(0)
  await page.goto('/')
  await page.getByRole('tab', { name: '工作台' }).tap()
  await shown().getByRole('tab', { name: '财务' }).tap()
  await shown().getByText('应收汇总').first().waitFor()
  expect(await shown().getByText('薪资结算').count()).toBe(0)
})

test('the home tab shows a worker the pay that he may expect, and what he was paid, month by month', async () => {
  const { page, shown } = await office.clerk.phone()
  await page.goto('/')
  // the next card is half in sight, and the arrow shows all of it
  const place = async () => (await shown().locator('.personal-card').last().boundingBox())!
  await expect.poll(async () => (await place()).x).toBeLessThan(370)
  // The pattern is anchored at the start, so a row that begins with 预计合计 does not match. The row
  // is found once the card shows a month with pay.
  const total = shown().locator('.pay-card div', { hasText: /^合计/ }).locator('dd')
  await shown().locator('.pay-card').getByText('预计合计').waitFor()
  await shown().getByLabel('上个月').tap()
  await expect.poll(async () => (await place()).x + (await place()).width).toBeLessThanOrEqual(390)
  // Two stored runs cover last month by now, and each pays the clerk 3000.
  await expect.poll(() => total.textContent()).toBe('6000')
})

test('when a user adds a worker to an attendance sheet twice, that worker has one line', async () => {
  const { page, open, shown, field, card, tap, command } = office.mine
  const lines = shown().locator('.field-line', { hasText: '沈秋分' })
  await open(`${GROUP}/personnel/attendance/Edit?id=${gid}&back=1`)
  await field('supplier').click()
  await card('总经办').first().click()
  await lines.waitFor()
  await tap('减少明细')
  await page.getByRole('button', { name: '是' }).click()
  // The sheet starts with the worker's line already filled in. It is taken away first, so that
  // both additions below are made by hand.
  await expect.poll(() => lines.count()).toBe(0)
  for (const _ of ['the first time', 'again']) {
    await tap('增加明细')
    await shown().locator('.record-row', { hasText: '沈秋分' }).first().click()
    await field('lateMinute').locator('input').fill('7')
    await command('确定')
    await expect.poll(() => lines.count()).toBe(1)
  }
  await lines.getByText('迟到分钟：7').waitFor()
})

test('a user adds an item to a wage scheme, and takes it away again', async () => {
  const { page, open, shown, card, tap, button, route } = office.mine
  const { find, first } = office.boss
  const { _id: sid } = (await first('T_wage', { name: '计件岗' }))!
  const lines = shown().locator('.field-line')
  // `left` is the number of items that must be in the store after saving. Leaving the form is
  // awaited first, as the store may hold the old items until then.
  const save = async (left: number) => {
    await button('保存').tap()
    await expect.poll(route).not.toContain('/wage/Edit')
    expect(await find('T_wageDetail', { sid })).toHaveLength(left)
  }
  await page.goto('/')
  await open(`${GROUP}/personnel/wage/Edit?_id=${sid}&back=1`)
  await tap('增加明细')
  await pauseToRead()
  await card('满勤额').click()
  await lines.getByText('满勤额').waitFor()
  await save(1)
  await page.goto('/')
  await open(`${GROUP}/personnel/wage/Edit?_id=${sid}&back=1`)
  await lines.waitFor()
  await tap('减少明细')
  await page.getByRole('button', { name: '是' }).click()
  // Taking the line away in the form must also delete the stored item, not just hide it.
  await save(0)
})

test('a punch without a time is not saved', async () => {
  const { page, open, field, card, button } = office.mine
  await open(`${GROUP}/personnel/attendance/attData/Edit?id=${gid}&back=1`)
  await field('jobNum').click()
  await card('罗惊蛰').click()
  await button('保存').tap()
  // Only text inside a toast or a dialog counts, so the same words elsewhere on the page can't
  // pass for the message.
  await page.getByText('考勤时间').and(page.locator('.van-toast *, .van-dialog *')).waitFor()
  expect(await office.boss.find('T_attData', { name: '罗惊蛰' })).toEqual([])
})

test('if a user imports the same file of punches twice, each punch is stored once; a message names the people without a staff record', async () => {
  const { page, open, command, says, card } = office.mine
  // The bound keeps out the punches that `beforeAll` stores for last month, so the count covers
  // those from the file.
  const importedPunches = () => office.boss.find('T_attData', { attTime: { $lt: chinaTime(2024, 6) } })
  await open(`${GROUP}/personnel/attendance/attData/List?id=${gid}`)
  // Both rounds must end with 3 stored punches: the first adds them, the second finds nothing new.
  // The message about the missing staff record comes each time.
  for (const said of ['导入了3条考勤', '没有新的考勤数据']) {
    await chooseFiles(page, () => command('导入Excel'), 'tests/files/punches.xlsx')
    await says(said)
    await page.getByText('员工资料中没有77王立冬，').waitFor()
    await page.getByRole('button', { name: '确定' }).tap()
    expect(await importedPunches()).toHaveLength(3)
  }
  await card('沈秋分').first().waitFor()
})

test('if a colleague enters piece work while a user makes a pay run, the user is told when he saves, and the form shows the new pay', async () => {
  const { shown, command, page } = office.mine
  const { boss } = office
  const supplier_fid = (await boss.first('T_staff', { name: '沈秋分' }))!._id
  const line = shown().locator('.field-line', { hasText: '沈秋分' })
  await begin(office.mine, 'finance/salary', 'structure')
  await line.getByText('应发：3250.5').waitFor()
  await page.getByRole('button', { name: '知道了' }).tap()
  // This goes straight to the store, so the open form still shows 3250.5. The first 保存 brings the
  // message and the new pay, 3250.5 + 80 = 3330.5.
  await boss.store('T_work', {
    supplier: '沈秋分',
    supplier_fid,
    names: '礼袋',
    dueAmount: 80,
    register_date: at(9, 11),
  })
  await command('保存')
  await page.getByText('明细有变动，已按最新数据计算').waitFor()
  await page.getByRole('button', { name: '知道了' }).tap()
  await line.getByText('应发：3330.5').waitFor()
  // The second 保存 gets as far as the question about the runs stored earlier. It is left
  // unanswered, so no further run is confirmed here.
  await command('保存')
  await page.getByText('再存一份会重复计算').waitFor()
})
