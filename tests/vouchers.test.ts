/*
 * Drives one delivery form through entry, printing, a change and deletion, once for goods going
 * out and once for goods coming in. The test puts a partner and a product into the store directly,
 * works through the pages as a user, and reads the stock back after each step. A terminal started
 * in the test collects the printed papers, so it must be running before the first save.
 */
import { expect, test } from 'vitest'
import { readSettings } from '#cloud/settings.ts'
import { startTerminal } from '../scripts/terminal/index.ts'
import { swipeAndTap } from './hands.ts'
import { gid, GROUP, useOffice } from './office.ts'

const office = useOffice()

// The three numbers are the stock after entry, change and deletion. It starts at 10: 3 out leave
// 7, 5 instead of 3 leave 5, and deletion restores 10. Coming in, the same quantities give 13 and
// 15.
test.each([
  ['outProduct', '客户', [7, 5, 10]],
  ['inProduct', '供应商', [13, 15, 10]],
])(
  '%s: a user enters, prints, changes and deletes a delivery, and the stock follows',
  async (directory, partner, [entered, changed, deleted]) => {
    const { page, errors, open, shown, tap, command, field, says } = office.mine
    const { store, find } = office.boss
    const name = `纸板 ${directory}`
    const contact = `松针纸业 ${directory}`
    await store('T_groupBook', { nickname: contact, groupCode: 'SZZY0' })
    const goods = await store('T_Product', { name, unit: '张', unitPrice: 2.5, isStatistics: '1', existCount: 10 })
    const stock = async () => (await find('T_Product', { _id: goods }))[0]!.existCount
    const printed: string[] = []
    const switchOff = await startTerminal({
      ...readSettings().administrator,
      address: office.server.address,
      name: '仓库',
      print: (paper) => void printed.push(paper),
    })

    await open(`${GROUP}/production/${directory}/List?id=${gid}&back=1`)
    await tap('去添加')
    await tap(`选择${partner}`)
    await shown().locator('.record-card', { hasText: contact }).tap()
    await tap('增加明细')
    for (const _ of [1, 2, 3])
      await shown().locator('.record-card', { hasText: name }).locator('.van-stepper__plus').tap()
    await tap('确定')
    await shown().locator('.field-line', { hasText: name }).waitFor()
    await command('保存')
    await page.getByRole('button', { name: '小票打印机' }).tap()
    await expect.poll(() => printed.length).toBe(1)
    expect(printed[0]).toContain('松针纸业')
    expect(await stock()).toBe(entered)

    const card = shown().locator('.record-row', { hasText: contact })
    await card.locator('h2').tap()
    await shown().locator('.field-line', { hasText: name }).tap()
    await field('quantity').locator('input').fill('5')
    await command('确定')
    // The total follows the changed line: 5 × 2.5 = 12.5. Saving waits until the form shows it.
    await expect.poll(() => field('amount').locator('input').inputValue()).toBe('12.5')
    await command('保存')
    await page.getByRole('button', { name: '不打印' }).tap()
    await expect.poll(stock).toBe(changed)

    await swipeAndTap(page, card, '删除')
    await page.getByRole('button', { name: '确定' }).tap()
    await says('项删除成功!')
    expect(await stock()).toBe(deleted)
    switchOff()
    expect(errors).toEqual([])
  },
)
