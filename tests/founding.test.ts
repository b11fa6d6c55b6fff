/*
 * Founds a company in the browser, adds a department and renames it, then restarts the server and
 * checks over fresh connections what is left. The first half works through the page of
 * `office.mine`, which begins signed out; the second half talks to the server directly through
 * `signInTo`. The console errors are checked before the restart, as the outage adds errors of its
 * own. The `_id` and `gid` read back afterwards are what the stranger then uses for his search and
 * his three writes.
 */
import { expect, test } from 'vitest'
import { readSettings } from '#cloud/settings.ts'
import type { Doc } from '#model/request.ts'
import { signInTo, useOffice } from './office.ts'

const { administrator: founder, demo: stranger } = readSettings()
const office = useOffice({ signedIn: false })

const field = (name: string) => office.mine.shown().locator('.field', { hasText: name }).getByRole('textbox')

async function save() {
  await office.mine.tap('保存')
  await office.mine.says('操作已完成！')
}

test('a founder’s departments survive a restart of the server, and other users can neither read nor change them', async () => {
  const { page, errors, shown, title, titles, tap, says } = office.mine
  await page.goto('/')
  await says('请先登陆!!!')
  await office.mine.signIn(founder)

  await page.getByRole('tab', { name: '我的' }).click()
  await shown().getByText('我的组织').click()
  await tap('创建组织')
  await field('集团简称').fill('青木工坊')
  await save()
  await expect.poll(titles).toContain('青木工坊')

  // the user reloads the page, and then starts the app anew: it opens the new company
  await page.reload()
  await page.goto('/')
  await page.getByRole('tab', { name: '工作台' }).click()
  await tap('菜单')
  await shown().getByText('部组', { exact: true }).click()
  await expect.poll(title).toBe('部组记录')
  await expect.poll(titles).toEqual(['董事会', '总经办', '业务部', '财务部', '人事部'])

  await tap('去添加')
  await field('部组名称').fill('木工组')
  await field('部组名称').blur()
  await save()
  await expect.poll(titles).toContain('木工组')

  await shown().getByText('木工组').click()
  await field('部组名称').fill('细木组')
  await save()
  await expect.poll(titles).toContain('细木组')

  // from here on the console has errors, since the server is away for a moment
  expect(errors).toEqual([])

  await office.server.restart()
  // Signs in anew for each search, so an answer cannot come from a connection made before the
  // restart.
  const find = async (account: typeof founder, matchObj: Doc) =>
    (await signInTo(office.server.address, account)).find('T_structure', matchObj)
  const [kept] = await find(founder, { structureName: '细木组' })
  // the department keeps its number, which was made from its old name 木工组
  expect(kept).toMatchObject({ structureNumber: 'MGZ0', register_date: expect.any(Number) })
  const { _id, gid } = kept!

  expect(await find(stranger, { gid })).toEqual([])
  const { ask } = await signInTo(office.server.address, stranger)
  const writes = [
    { M_action: 'XiuGai', matchObj: { _id }, contentObj: { structureName: '我的组' } },
    { M_action: 'ShanChu', matchObj: { _id } },
    { M_action: 'TianJia', contentObj: { structureName: '我的组', gid } },
  ] as const
  for (const write of writes) {
    // A refusal may arrive as a rejected promise or as an answer without a sign of success. The
    // catch turns the first into an empty object, so one check covers both.
    const done = await ask({ tbname: 'T_structure', ...write }).catch(() => ({}) as Doc)
    expect(done.updated || done.id || done.affectedDocs).toBeFalsy()
  }
  // A rename or a deletion would leave this search empty, even if the answer to the write had not
  // reported it.
  expect(await find(founder, { structureName: '细木组' })).toEqual([kept])
})
