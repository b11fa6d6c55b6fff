/*
 * Checks in a browser what the back and forward keys, the tabs and hasty taps do with the app's
 * open pages. The tests act on `office.mine`, and expectPage waits until the wanted page is the
 * current one. Where a test has to act while a page is still loading, holdRequests keeps its files
 * back until the function it returned is called. Browser history and the app's own pages must stay
 * in step, so many tests go one step further back or forward at the end, to find entries that are
 * missing or left over.
 */
import { expect, test } from 'vitest'
import { holdRequests } from './browser.ts'
import { GROUP, useOffice } from './office.ts'

const office = useOffice()

/**
 * Addresses here begin with a slash and the app's route does not, hence `slice(1)`. It polls,
 * since a page becomes current only after it has loaded.
 */
const expectPage = (wanted: string) => expect.poll(office.mine.route).toBe(wanted.slice(1))

test('the back key closes pages in their order, and covered pages stay as they were left', async () => {
  const { page, shown } = office.mine
  await page.goto('/')
  await page.getByRole('tab', { name: '工作台' }).click()
  // Only the part after the # changes, so the app keeps running and the browser adds a history
  // entry.
  await page.goto(`/#${GROUP}/structure/List?id=x&back=1`)
  await expectPage(`${GROUP}/structure/List`)
  await shown().getByRole('button', { name: '搜索', exact: true }).click()
  await shown().getByRole('searchbox').fill('人事')
  // The list must have shrunk to the one match first, or the click could hit a card that is about
  // to vanish.
  await expect.poll(() => shown().locator('.record-card').count()).toBe(1)
  await shown().locator('.record-card').click()
  await expectPage(`${GROUP}/structure/Edit`)
  await page.goBack()
  await expectPage(`${GROUP}/structure/List`)
  // The typed text is still there only if the list was merely covered. A list built anew would
  // have an empty box.
  expect(await shown().getByRole('searchbox').inputValue()).toBe('人事')
  await page.goBack()
  await expectPage('/pages/tabbar/tabbar-3/tabbar-3')
  // the list and the form are gone: only the first tab and this one still exist
  expect(await page.locator('.page').count()).toBe(2)
})

test('the back key closes a message each time it appears, and leaves the form behind it open', async () => {
  const { page, shown, dialog } = office.mine
  await page.goto('/')
  await expectPage('/pages/tabbar/tabbar-1/tabbar-1')
  await page.goto(`/#${GROUP}/structure/Edit?id=x&back=1`)
  const name = shown().locator('.field', { hasText: '部组名称' }).getByRole('textbox')
  const message = dialog().getByText('数值错误')
  // Two rounds, because closing the message uses up a history step: the second message must get a
  // step of its own. The two names differ, so that each round really changes the field.
  for (const short of ['甲', '乙']) {
    await name.fill(short)
    await name.blur()
    await message.waitFor()
    await page.goBack()
    await message.waitFor({ state: 'hidden' })
    // If the message had no history step, `goBack` would have closed the form instead.
    await expectPage(`${GROUP}/structure/Edit`)
  }
})

test('if a user closes a page, taps another tab and reopens the page by the forward key, the back key leads to the tapped tab', async () => {
  const { page, shown } = office.mine
  await page.goto('/')
  await page.getByRole('tab', { name: '我的' }).click()
  await shown().getByText('我的组织').click()
  await expectPage(`${GROUP}/List`)
  // The list is closed by a step back, so it stays ahead in the browser's history.
  await shown().getByRole('button', { name: '主页' }).click()
  await expectPage('/pages/tabbar/tabbar-5/tabbar-5')
  await page.getByRole('tab', { name: 'VZ' }).click()
  await expectPage('/pages/tabbar/tabbar-1/tabbar-1')
  // This works only if the tap on the tab added no history entry, since a new entry deletes those
  // ahead. The entry behind the list, once 我的, must now stand for the tapped tab.
  await page.goForward()
  await expectPage(`${GROUP}/List`)
  await page.goBack()
  await expectPage('/pages/tabbar/tabbar-1/tabbar-1')
})

test('if a user on the tab 我的 taps 工作台, and taps 我的 before 工作台 has loaded, 我的 stays open', async () => {
  const { page, open } = office.mine
  await open('/pages/tabbar/tabbar-5/tabbar-5')
  await expectPage('/pages/tabbar/tabbar-5/tabbar-5')
  // Keeps the files of 工作台 back, so that its page is still loading when the second tap comes.
  const release = await holdRequests(page, '**/assets/tabbar-3*')
  // two taps at once: a moment later the waiting sign would cover the second tab
  await page.getByRole('tab').evaluateAll((tabs: HTMLElement[]) => {
    for (const name of ['工作台', '我的']) tabs.find(({ textContent }) => textContent!.includes(name))!.click()
  })
  release()
  // Right after the release the route is 我的 in any case and proves nothing. So the number of pages
  // is awaited first.
  await expect.poll(() => page.locator('.page').count()).toBe(2)
  await expectPage('/pages/tabbar/tabbar-5/tabbar-5')
})

test('the back key cancels a page that is still loading, and goes back', async () => {
  const { page, shown, open } = office.mine
  await open('/pages/tabbar/tabbar-5/tabbar-5')
  await shown().getByText('我的组织').click()
  const record = shown().locator('.record-card').first()
  await record.waitFor()
  // From here on the form behind the record cannot load.
  const release = await holdRequests(page, '**/assets/*')
  await record.click()
  await page.goBack()
  // One press both drops the waiting form and closes the list, so the user is on the tab below it.
  await expectPage('/pages/tabbar/tabbar-5/tabbar-5')
  release()
  // The form's files may arrive now. Opening another page shows that the late form does not push
  // itself in front.
  await shown().getByText('设置').click()
  await expectPage('/pages/tabbar/tabbar-5/gear')
  await page.goBack()
  await expectPage('/pages/tabbar/tabbar-5/tabbar-5')
})

test('after the phone has restarted the app at some page, back leads through the pages before it', async () => {
  const { page, shown } = office.mine
  await page.goto('/#/pages/tabbar/tabbar-5/tabbar-5')
  await shown().getByText('我的组织').click()
  await expectPage(`${GROUP}/List`)
  await shown().locator('.record-card').first().click()
  await expectPage(`${GROUP}/Edit`)
  // A reload keeps the browser's history but wipes the app's memory. The pages below the form must
  // therefore be found again when the user goes back.
  await page.reload()
  await expectPage(`${GROUP}/Edit`)
  await shown().getByRole('button', { name: '返回' }).click()
  await expectPage(`${GROUP}/List`)
  await page.goBack()
  await expectPage('/pages/tabbar/tabbar-5/tabbar-5')
  await page.goForward()
  await expectPage(`${GROUP}/List`)
})

test('a user can go back from a page that was opened by its address', async () => {
  const { page, shown } = office.mine
  await page.goto('/#/pages/tabbar/tabbar-5/privacy/policyText')
  await shown().getByRole('button', { name: '返回' }).click()
  await expectPage('/pages/tabbar/tabbar-1/tabbar-1')
  // Leaves the app altogether. Otherwise the next address would differ only after the #, and the
  // running app would still know its earlier pages.
  await page.goto('about:blank')
  await page.goto(`/#${GROUP}/structure/List?id=x&back=1`)
  await expectPage(`${GROUP}/structure/List`)
  await shown().getByRole('button', { name: '返回' }).click()
  // Where there is no page to return to, the target depends on the page: this one leads to 我的, the
  // policy text above to the first tab.
  await expectPage('/pages/tabbar/tabbar-5/tabbar-5')
})

test('a phone loads the files of a page only once', async () => {
  const { page, open, shown } = office.mine
  const browserLog = await page.context().newCDPSession(page)
  await browserLog.send('Network.enable')
  const came: string[] = []
  browserLog.on('Network.responseReceived', ({ response: { url, fromDiskCache } }) => {
    // Files that the browser takes from its disk cache do not count as loaded.
    if (url.includes('/assets/') && !fromDiskCache) came.push(url)
  })
  await open('/pages/tabbar/tabbar-3/tabbar-3')
  await shown().locator('.tile-grid button:visible').first().waitFor()
  // Guards the next check, which an empty list would pass as well.
  expect(came.length).toBeGreaterThan(5)
  // A Set drops repeats: for [a, b, a] it would leave [a, b], and the comparison would fail.
  expect(came).toEqual([...new Set(came)])
})

test('a user who taps one page and then another gets the second, and does not wait for the first', async () => {
  const { page, shown, open } = office.mine
  await open('/pages/tabbar/tabbar-5/tabbar-5')
  const tap = (...names: string[]) =>
    shown().evaluate(async (shown, names) => {
      // Descendants come after their ancestors in the document, so `findLast` picks the innermost
      // element with this text or label, and not a box around it.
      const find = (name: string) =>
        [...shown.querySelectorAll<HTMLElement>('*')].findLast(
          (one) => one.getAttribute('aria-label') === name || one.textContent!.trim() === name,
        )!
      // two taps in a row: a moment later the waiting sign would cover the second button
      for (const one of names.map(find)) {
        one.click()
        await new Promise((resolve) => setTimeout(resolve))
      }
    }, names)
  await shown().getByText('我的组织').waitFor()
  const releaseSettings = await holdRequests(page, '**/assets/gear*')
  await tap('设置', '我的组织')
  await expectPage(`${GROUP}/List`)
  await page.goBack()
  await expectPage('/pages/tabbar/tabbar-5/tabbar-5')
  releaseSettings()

  await shown().getByText('我的组织').click()
  const record = shown().locator('.record-card').first()
  await record.waitFor()
  const releaseFiles = await holdRequests(page, '**/assets/*')
  // Read before the taps, because `tap` finds the record by its visible text.
  const name = await record.getByRole('heading').textContent()
  await tap(name!.trim(), '返回')
  await page.waitForRequest('**/assets/*')
  releaseFiles()
  await expectPage('/pages/tabbar/tabbar-5/tabbar-5')
})

test('a tab that is opened by its address and fails to load leaves the user where he was', async () => {
  const { page, shown, open } = office.mine
  await open('/pages/tabbar/tabbar-5/tabbar-5')
  await shown().getByText('我的组织').click()
  await expectPage(`${GROUP}/List`)
  const before = page.url()
  await page.route('**/assets/tabbar-3*', (route) => route.abort())
  await open('/pages/tabbar/tabbar-3/tabbar-3')
  await page.getByText('加载失败').waitFor()
  // Opening the tab has changed the address, so the app must restore it after the failure.
  await expect.poll(() => page.url()).toBe(before)
  // A leftover entry of the failed tab would show here: one step back would then not reach 我的.
  await page.goBack()
  await expectPage('/pages/tabbar/tabbar-5/tabbar-5')
})

test('a user who jumps forward over several pages is asked before his form is lost', async () => {
  const { page, shown, open } = office.mine
  await page.goto('/')
  await expectPage('/pages/tabbar/tabbar-1/tabbar-1')
  const form = `${GROUP}/structure/Edit`
  for (const next of [form, '/pages/tabbar/tabbar-5/privacy/privacy', '/pages/tabbar/tabbar-5/privacy/policyText']) {
    // Only the address gets the parameters; the route that expectPage compares has none.
    await open(next === form ? `${next}?id=x&back=1` : next)
    await expectPage(next)
  }
  await page.goBack()
  await expectPage('/pages/tabbar/tabbar-5/privacy/privacy')
  await page.goBack()
  await expectPage(form)
  const name = shown().locator('.field', { hasText: '部组名称' }).getByRole('textbox')
  await name.fill('设计部')
  // Two steps at once, from the form over the privacy page to the policy text. Both entries are
  // still ahead after the two steps back.
  await page.evaluate(() => history.go(2))
  await page.getByRole('button', { name: '继续编辑' }).click()
  await expectPage(form)
  expect(await name.inputValue()).toBe('设计部')
})

test('refusing the privacy policy with a double tap closes one page, also on a slow phone', async () => {
  const { page, open, button } = office.mine
  await page.goto('/')
  await expectPage('/pages/tabbar/tabbar-1/tabbar-1')
  await open('/pages/tabbar/tabbar-5/login/login')
  await expectPage('/pages/tabbar/tabbar-5/login/login')
  await open('/pages/tabbar/tabbar-5/privacy/privacy?contract=0')
  await button('拒绝').waitFor()
  await page.evaluate(() => {
    // The browser's `go` works only as a method of `history`, hence `bind`. The delay of 300 ms
    // imitates the slow phone.
    const go = history.go.bind(history)
    history.go = (steps) => void setTimeout(go, 300, steps)
  })
  // Both clicks run in one go inside the page, so the second comes before the first step back has
  // even begun.
  await button('拒绝').evaluate((refusal: HTMLElement) => {
    refusal.click()
    refusal.click()
  })
  await expectPage('/pages/tabbar/tabbar-5/login/login')
  // A second step back, caused by the second tap, would come only now. It would close the page that opens here.
  await open('/pages/tabbar/tabbar-5/privacy/policyText')
  await expectPage('/pages/tabbar/tabbar-5/privacy/policyText')
  await page.goBack()
  await expectPage('/pages/tabbar/tabbar-5/login/login')
})
