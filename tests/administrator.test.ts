/*
 * Runs the app in a browser as two people, the boss, who is the administrator here, and a clerk,
 * and compares what each may see, change and delete. The boss's phone stays in `office.mine`,
 * while the tests open phones for the clerk when they need them. What happens on a page is often
 * checked through the sessions of `office.boss` and `office.clerk`, which ask the server directly.
 * The tests write to the company's books, so each picks out its own records by text or id.
 */
import { expect, test } from 'vitest'
import type { Locator } from 'playwright-core'
import { defaultHelp } from '#model/help.ts'
import { loseAnswers, type Phone } from './browser.ts'
import { useOffice } from './office.ts'

const office = useOffice({ books: true })
const OURS = '/pages/tabbar/tabbar-5'
const HELP = '/pages/helphInfo/helphInfo?type=List&tbname=T_work&cnTbname=记工'

const cards = ({ shown }: Phone) => shown().locator('.record-card')
const NOTHING = '空空如也！'

/** `sight` finds what only the administrator, here the boss, sees on a page. A clerk reads `textForClerk` there. */
const ownPages: [name: string, address: string, sight: (phone: Phone) => Locator, textForClerk: string][] = [
  ['feedback', `${OURS}/feedBack/List?fkId=x`, cards, NOTHING],
  ['complaints', '/pages/tabbar/tabbar-2/complain/List?fkId=x', cards, NOTHING],
  ['resumes', `${OURS}/resume/List?fkId=x`, cards, NOTHING],
  ['versions', '/pages/edition/List?id=x', cards, NOTHING],
  ['the tools of the about page', `${OURS}/vesko/vesko?id=x`, ({ button }) => button('操作'), '关于Vesko'],
  ['the marks of help lines', HELP, ({ shown }) => shown().getByText('审'), '记工表帮助信息'],
]

test('the administrator’s pages and tools are shown to him only', async () => {
  const clerks = await office.clerk.phone()
  for (const [name, address, sight, textForClerk] of ownPages) {
    for (const { page } of [office.mine, clerks]) {
      // The addresses differ only after the `#`, so going straight from one to the next would keep
      // the same document. The blank page in between forces the app to start anew.
      await page.goto('about:blank')
      await page.goto(`/#${address}&back=1`)
    }
    // The boss's sight comes first: it proves that the locator finds something, so a count of 0
    // for the clerk can't come from a wrong locator.
    await sight(office.mine).first().waitFor()
    // `count()` doesn't wait. Without this line, 0 could merely mean that the clerk's page was not
    // drawn yet.
    await clerks.shown().getByText(textForClerk).first().waitFor()
    expect([name, await sight(clerks).count()]).toEqual([name, 0])
  }
})

test('only the administrator can read and delete others’ feedback, and he can’t change it', async () => {
  const { boss, clerk, mine } = office
  const write = (who: typeof boss, remarks: string) =>
    who.store('T_feedBack', { supplier: who.user.nickname, supplier_fid: who.user._id, type: '功能问题', remarks })
  const [_id, own] = [await write(clerk, '字太小了'), await write(boss, '只给自己')]
  const clerks = await clerk.phone()
  // The clerk goes straight to the address of the boss's record, without a list, and is told that
  // there is no such record.
  await clerks.page.goto(`/#${OURS}/feedBack/feedBack?_id=${own}&back=1`)
  await clerks.shown().getByText('记录不存在').waitFor()
  await clerks.close()

  await mine.page.goto(`/#${OURS}/feedBack/List?fkId=x&back=1`)
  await mine.card('字太小了').locator('h2').tap()
  await expect.poll(() => mine.field('remarks').locator('textarea').inputValue()).toBe('字太小了')
  // The attribute has an empty value when present and gives null when missing, so anything but
  // null means read-only.
  expect(await mine.field('remarks').locator('textarea').getAttribute('readonly')).not.toBeNull()
  expect(await mine.button('提交').count()).toBe(0)
  await mine.tap('返回')
  // Holding for 700 ms makes this a long press, which marks the card; the short tap above opened
  // it.
  await mine.card('字太小了').click({ delay: 700 })
  await mine.command('删除选中')
  await mine.answer('确定删除')
  await mine.says('项删除成功!')
  expect(await clerk.first('T_feedBack', { _id })).toBeUndefined()
})

test('two users add a line to the same help text at once: both lines stay, and the administrator’s is locked', async () => {
  const phones = [office.mine, await office.clerk.phone()]
  for (const { page, shown } of phones) {
    await page.goto(`/#${HELP}`)
    // Both pages are loaded before either is saved. So the clerk saves from a page that has not
    // seen the boss's new line, which is the conflict under test.
    await shown().getByRole('button', { name: '保存帮助信息', disabled: false }).waitFor()
  }
  const texts = ['先选人，再选活', '单价跟着商品走']
  for (const [at, { tap, shown, says }] of phones.entries()) {
    await tap('添加一条')
    await shown().locator('textarea').last().fill(texts[at]!)
    await tap('保存帮助信息')
    await says('操作已完成')
  }
  await phones[1]!.close()
  const record = await office.boss.first('T_helpInfo', { tbname: 'T_work', gid: '1' })
  // The default lines come first in the stored list, and slicing them off must leave exactly the
  // two new ones, in the order of saving.
  expect(record!.helpInfo.List.slice(defaultHelp('List').length)).toMatchObject([
    { text: texts[0], disabled: true },
    { text: texts[1], disabled: false },
  ])
})

test('users can read the administrator’s text about the app, but not change it', async () => {
  const about = `/#${OURS}/vesko/vesko?id=x&back=1`
  const text = (phone: Phone) => phone.shown().locator('section textarea').last()
  const { boss, mine } = office
  await boss.remove('T_vesko', (await boss.first('T_vesko', {}))!._id)
  await mine.page.goto(about)
  await mine.command('添加')
  await text(mine).fill('有事写反馈。')
  // The first save reaches the server, but its answer is dropped, so the app can't know whether
  // the text was stored. The later save must cope with that.
  const reconnect = await loseAnswers(mine.page, '**/fn/ZSGC', /TianJia/)
  await mine.command('保存')
  await mine.says('没有收到答复，可能已经保存')
  reconnect()
  await text(mine).fill('有事写反馈，我们都看。')
  await mine.command('上移')
  await mine.command('保存')
  await mine.says('操作已完成！')
  const clerks = await office.clerk.phone()
  await clerks.page.goto(about)
  const sections = clerks.shown().locator('section textarea')
  await expect.poll(() => sections.count()).toBe(3)
  // The new section was last of three, at index 2; moved up once, it is at index 1.
  expect(await sections.nth(1).inputValue()).toBe('有事写反馈，我们都看。')
  expect(await sections.nth(1).getAttribute('readonly')).not.toBeNull()
})

test('a help page closes two seconds after a save, and the user can’t type in these two seconds', async () => {
  const { page, open, shown, tap, route } = office.mine
  await page.goto('/')
  await shown().waitFor()
  await open(HELP)
  await shown().getByRole('button', { name: '保存帮助信息', disabled: false }).waitFor()
  await tap('添加一条')
  const text = shown().locator('textarea').last()
  await text.fill('按天记也行')
  // The clock is replaced before the save, so that the timer which the save starts can be moved on
  // by `runFor`.
  await page.clock.install()
  await tap('保存帮助信息')
  await office.mine.says('操作已完成')
  const { x, y } = (await text.boundingBox())!
  // This taps a point on the screen, because a tap on the locator would wait until nothing covers
  // the field.
  await page.touchscreen.tap(x + 9, y + 9)
  await page.keyboard.insertText('，按周也行')
  await page.clock.runFor(2500)
  await expect.poll(route).not.toContain('helphInfo')
})
