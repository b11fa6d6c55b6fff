import { expect, test } from 'vitest'
import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import { pages } from '#app/router.ts'
import { ownerOfLines, tableAt } from '#app/tables.ts'
import type { Phone } from './browser.ts'
import { gid, useOffice } from './office.ts'
import type { Visitor } from './office.ts'
import { smallTargets } from './targets.ts'
import { barriers } from './barriers.ts'

const office = useOffice({ books: true })

/** Finds a user with a record in this table, and the record. If there is none, the boss adds one. */
async function ownerIn({ tbname, tb_options, mainID = 'gid' }: TableData): Promise<[Visitor, Doc]> {
  const { boss, clerk } = office
  for (const who of tbname ? [boss, clerk] : []) {
    const record = await who.first(tbname, mainID === 'uid' ? { uid: who.user._id } : { gid })
    if (record) return [who, record]
  }
  const first = tb_options?.columns[0]
  if (!tbname || !first) return [boss, {}]
  // the boss may not write into some tables: their pages stay empty
  const _id = await boss.store(tbname, { [first.id]: first.title }).catch(() => undefined)
  return [boss, _id ? { _id } : {}]
}

interface Visit {
  /** Returns the part after the `?` in the address of this form or list. */
  option: (record: Doc, who: Visitor, table: TableData) => string | Promise<string>
  shows: string
  isUntitled?: boolean
}

const cards = '.record-card'
const fields = '.field'

/** The pages by the names of their files. `lineVisits` and `specialVisits` have the exceptions. */
const visits: Record<string, Visit> = {
  List: { option: () => 'id=x', shows: cards },
  Edit: { option: ({ _id }) => `_id=${_id}`, shows: fields },
  EditLiberty: { option: () => 'libertyId=liberty', shows: fields },
  Table: { option: (_, { user }, { mainID }) => `id=${mainID === 'uid' ? user._id : gid}`, shows: '.sheet-line' },
  menu: { option: () => `id=${gid}`, shows: '.menu-row' },
  ListArr: { option: () => 'ListArrId=temp', shows: '.rights-rows li' },
  ListWait: { option: () => `waitId=${gid}`, shows: cards },
  ListWaitNo: { option: () => `WaitNoId=${gid}`, shows: cards },
  ListNoEnd: { option: () => `NoEndId=${gid}`, shows: cards },
  noEndDetail: {
    async option(_, who, { tb_options }) {
      const goods = tb_options!.columns.find(({ id }) => id === 'detail')!.cardTbname!
      return `supplierId=${(await who.first(goods, { gid, used: { $ne: 1 } }))!.supplier_fid}`
    },
    shows: cards,
  },
}

/**
 * Pages for the lines of a record, such as the goods of a delivery. The address of their list has the id of the record.
 * Their form needs no id: it gets the line from the form of the record.
 */
const lineVisits: Record<string, Visit> = {
  ...visits,
  List: { option: ({ sid }) => `ListSid=${sid}`, shows: cards },
  Edit: { option: () => 'tempId=temp', shows: fields },
}

const columnDesigner = 'pages/allocation'

const specialVisits: Record<string, Visit> = {
  [`${columnDesigner}/Edit`]: { option: () => 'x', shows: '.settings h3' },
  [`${columnDesigner}/List`]: { option: () => 'x', shows: '.van-empty', isUntitled: true },
  [`${columnDesigner}/detail/List`]: { option: () => `id=${gid}`, shows: '.van-stepper' },
  [`${columnDesigner}/detail/Edit`]: { option: () => 'id=x', shows: fields },
  [`${columnDesigner}/detail/detailEdit`]: { option: () => 'id=x', shows: fields },
  'pages/tabbar/tabbar-1/tabbar-1': { option: () => 'x', shows: '.home-chart' },
  'pages/tabbar/tabbar-3/tabbar-3': { option: () => 'x', shows: '.tile-grid button' },
  'pages/tabbar/tabbar-2/tabbar-2': { option: () => 'x', shows: cards },
  'pages/tabbar/tabbar-2/chat/chat': {
    option: async (_, who) => `indexId=${(await who.first('T_friend', { uid: who.user._id }))!._id}`,
    shows: '.chat-line',
  },
  // the list of accounts is empty unless the user has opened it to pick one, as `sign=1` says
  'pages/tabbar/tabbar-5/List': { option: () => 'SelId=x&sign=1', shows: cards },
}

interface Stop {
  route: string
  who: Visitor
  address: string
  shows?: string
  isUntitled?: boolean
}

async function stopAt(route: string): Promise<Stop> {
  const [directory, name] = [route.slice(0, route.lastIndexOf('/')), route.slice(route.lastIndexOf('/') + 1)]
  const table: TableData = tableAt(directory) ?? { tbname: '' }
  const isOfLines = ownerOfLines({ route: directory, data: table })
  const visit = specialVisits[route] ?? (isOfLines ? lineVisits : visits)[name]
  const [who, record] = visit ? await ownerIn(table) : [office.boss, {}]
  const option = (await visit?.option(record, who, table)) ?? 'x'
  return { route, who, address: `/#/${route}?${option}&back=1`, shows: visit?.shows, isUntitled: visit?.isUntitled }
}

async function faultsAt(
  { route, address, shows, isUntitled }: Stop,
  { page, errors, shown }: Phone,
): Promise<string[]> {
  // addresses differ only after the `#`: without this blank page the browser would not load the app anew
  await page.goto('about:blank')
  errors.splice(0)
  await page.goto(address)
  const faults: string[] = []
  const seen = async (fault: string, sight: Promise<unknown>) => void (await sight.catch(() => faults.push(fault)))
  await seen('is not there', page.locator(`.page[data-route="${route}"]`).waitFor())
  if (shows) await seen(`shows no ${shows}`, shown().locator(`${shows}:visible`).first().waitFor())
  const waits = page.locator(`.van-loading:visible${isUntitled ? '' : ', h1:visible:text("请稍候")'}`)
  await seen('goes on waiting', expect.poll(() => waits.count()).toBe(0))
  faults.push(...(await page.evaluate(smallTargets)), ...(await barriers(page)))
  return [...faults, ...errors].map((fault) => `${route}: ${fault}`)
}

test('every page opens without an error, shows its records, and can be used by touch, by keyboard and by screen reader', async () => {
  const stops = await Promise.all(pages.map(stopAt))
  const faults: string[] = []
  const walk = async (who: Visitor) => {
    const mine = await who.phone()
    const takeNext = () =>
      stops.splice(
        stops.findIndex((stop) => stop.who === who),
        1,
      )[0]
    while (stops.some((stop) => stop.who === who)) faults.push(...(await faultsAt(takeNext()!, mine)))
    await mine.close()
  }
  const { boss, clerk } = office
  await Promise.all([boss, boss, boss, clerk].map(walk))
  expect(faults).toEqual([])
})
