/** Measures how long a user waits when he sorts, searches or exports 50,000 goods, or pastes and saves many rows. */
import type { Phone } from '../../tests/browser.ts'
import { sql, type Database } from '#cloud/store/index.ts'
import { gid, goods, onSlowPhone } from '../bench-shared/slow-phone.ts'
import { ms, timeOf } from '../bench-shared/times.ts'

const GROUP = '/pages/tabbar/tabbar-5/group'
const ROWS = 50_000
const ADDED = 2000
/**
 * Used for both the holders that `fill` stores and the rows pasted later. The stored names run
 * from 1 to 200, while the pasted lines count from 0 and so add 1 to match them.
 */
const SHAREHOLDERS = 200
const NETWORK_DELAY = 100

const fill = async (db: Database) => {
  await goods(ROWS)(db)
  await db.query(sql`
    insert into "T_groupBook" (doc)
    select jsonb_build_object('_id', 'holder' || n, 'gid', ${gid}::text, 'nickname', '股东' || n, 'register_date', n)
    from generate_series(1, ${SHAREHOLDERS}::int) as n`)
}

await onSlowPhone(fill, async (phone) => {
  const { page, shown } = phone
  await phone.open(`${GROUP}/production/takeStock/Table?id=${gid}&back=1`)
  // The sheet must be on the screen before the clock starts, or loading it would count as sorting.
  await cell(phone, 0, 0).waitFor()

  // Sorting is over when the first row shows the smallest value. The match is exact because
  // `11*220*50` also contains `1*220*50`.
  await measure(`${ROWS} rows are in order`, async () => {
    await shown().locator('.sheet-title[data-x="2"]').click({ button: 'right' })
    await page.getByRole('button', { name: '升序' }).click()
    await cell(phone, 0, 2).getByText('1*220*50', { exact: true }).waitFor()
  })
  await measure('one of them is found', async () => {
    // Looks for `49993*220`, a value near the end of the 50,000 rows.
    await shown()
      .getByRole('searchbox')
      .fill(`${ROWS - 7}*220`)
    await shown()
      .locator('[data-x="2"]', { hasText: `${ROWS - 7}*220` })
      .waitFor()
  })
  // Brings all the rows back, outside any measurement, so that the export does not cover just the
  // one that was found.
  await shown().getByRole('searchbox').fill('')
  await measure('all of them are exported to Excel', async () => {
    // The wait for the download is set up before the command is given, so that even a quick
    // download is not missed.
    await Promise.all([page.waitForEvent('download', { timeout: 300_000 }), phone.command('导出Excel')])
  })
  await page.getByRole('button', { name: '确定', exact: true }).click()

  // Set only now, so this delay of 100 ms is in the figures for pasting and saving but not in
  // those above.
  await page.route('**/fn/**', async (route) => {
    await page.waitForTimeout(NETWORK_DELAY)
    await route.continue()
  })
  await paste(
    phone,
    'addresses',
    `/pages/tabbar/tabbar-5/address/Table?id=own`,
    ADDED,
    (n) => `收件人${n}\t1300000${n}`,
  )
  await save(phone, ADDED)
  // The five tabs leave four fields empty, so the name goes into field 0 and the number into field
  // 5.
  await paste(
    phone,
    'holdings',
    `${GROUP}/stock/Table?id=${gid}&back=1`,
    SHAREHOLDERS,
    (n) => `股东${n + 1}\t\t\t\t\t${n}`,
  )
  // the server gives each of these rows a number
  await save(phone, SHAREHOLDERS)
})

/**
 * Rows and fields both count from 0, and only the sheet now shown is searched.
 */
function cell({ shown }: Phone, row: number, field: number) {
  return shown().locator(`[data-y="${row}"] [data-x="${field}"]`)
}

async function measure(name: string, work: () => Promise<unknown>) {
  console.log(`${name} after ${ms(await timeOf(work))}`)
}

/**
 * The time runs from the click until the message of success appears, for at most five minutes.
 */
function save({ page, button }: Phone, count: number) {
  return measure(`${count} new rows are stored`, async () => {
    await button('保存').click()
    await page.getByText('操作已完成！').waitFor({ timeout: 300_000 })
  })
}

/**
 * The measured part begins with the paste event; opening the page and building the text are left
 * out.
 */
async function paste(phone: Phone, name: string, address: string, count: number, line: (n: number) => string) {
  const { page, shown } = phone
  await phone.open(address)
  // The route is the address without its leading slash and its query, such as
  // `pages/tabbar/tabbar-5/address/Table`. Waiting for it keeps the click below from going to a
  // page that is not yet there.
  await page.locator(`.page:visible[data-route="${address.slice(1).split('?')[0]}"]`).waitFor()
  await cell(phone, 0, 0).click()
  const text = Array.from({ length: count }, (_, n) => line(n)).join('\n')
  await measure(`${count} pasted ${name} are filled in`, async () => {
    // This function runs inside the browser and cannot see the variables of this script, so the
    // text is handed over as an argument. The event carries its own clipboard data, and the
    // clipboard of the system is not touched.
    await shown().evaluate((element, pasted) => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/plain', pasted)
      element.querySelector('.sheet-grid')!.dispatchEvent(new ClipboardEvent('paste', { clipboardData }))
    }, text)
    // Both waits are needed: before the message has appeared it also counts as hidden, and the
    // second wait alone could end at once.
    await page.locator('.van-toast').waitFor({ state: 'visible' })
    await page.locator('.van-toast').waitFor({ state: 'hidden', timeout: 300_000 })
  })
}
