/*
 * Walks a new user from sign-up to a first delivery in one long test. He registers with a code
 * read from the test server, founds a company, and books a delivery whose customer and goods are
 * entered on the way. Routes are polled between steps, because the next tap must land on the new
 * page. At the end the messages of the app are searched for refusals.
 */
import { expect, test } from 'vitest'
import { pauseToRead } from './hands.ts'
import { useOffice } from './office.ts'

const office = useOffice({ signedIn: false })
const MOBILE = '13700000077'

test('a new user who follows the buttons founds a company and books a delivery, and nothing is refused', async () => {
  const { page, shown, tap, field, input, finish, dialog, answer, route, titles } = office.mine
  const fillIn = (id: string, text: string) => input(id).fill(text)
  const isAt = (end: string) => expect.poll(route).toContain(end)

  await page.goto('/')
  await tap('注册账号')
  await page.getByPlaceholder('请输入手机号').fill(MOBILE)
  await page.getByText('获取验证码').tap()
  // The code exists some time after the tap, so it is polled; the non-null assertion in the next
  // line relies on this wait.
  await expect.poll(() => office.server.code(MOBILE)).toBeTruthy()
  await page.getByPlaceholder('请输入验证码').fill(office.server.code(MOBILE)!)
  await page.getByPlaceholder('请输入6位以上密码').fill('first-one')
  await tap('注册')
  await dialog().waitFor()
  await pauseToRead()
  await answer('确定')

  // without a company a user sees the figures of a sample one
  await page.getByRole('tab', { name: 'VZ' }).tap()
  await shown().getByText('仅供浏览').waitFor()
  await page.getByRole('tab', { name: '工作台' }).tap()
  await isAt('tabbar-3')
  await tap('创建组织')
  await fillIn('groupname', '青木工坊')
  await finish()
  await shown().getByRole('heading', { name: '青木工坊', level: 1 }).waitFor()
  expect(await shown().getByText('创建组织').count()).toBe(0)

  await shown().getByText('商品', { exact: true }).tap()
  await shown().getByText('商品出库').tap()
  await isAt('outProduct/List')
  await tap('去添加')
  await field('supplier').tap()
  await isAt('groupBook/List')
  await tap('去添加')
  await isAt('groupBook/Edit')
  await fillIn('nickname', '白鹭茶行')
  await finish()
  await isAt('outProduct/Edit')
  await tap('增加明细')
  await isAt('product/List')
  await tap('去添加')
  await isAt('product/Edit')
  await fillIn('name', '礼盒')
  await finish()
  await isAt('detail/Edit')
  await fillIn('quantity', '4')
  await finish()
  await isAt('outProduct/Edit')
  await fillIn('names', '第一单')
  await finish()
  await expect.poll(titles).toEqual(['白鹭茶行'])

  const said = await page.evaluate<string>('allSaid()')
  // The lookahead lets the message about an unfound desktop printer pass, while other texts with
  // 没有 count as refusals. The sets below ignore repeats.
  const refusals = said.split('\n').filter((text) => /没有(?!找到电脑端打印机)|不能|失败|请先|有误/.test(text))
  // at the first start the app asks for a sign-in
  expect(new Set(refusals)).toEqual(new Set(['请先登陆!!!']))
})
