/** Plays four weeks of a workshop, and compares the app with a simple book: `debts`, `jobs`, `cash`, `pieceWork`. */
import { beforeAll, expect, test, vi } from 'vitest'
import { difference, round, sum, toNumber } from '#model/amount.ts'
import { chinaTime, DAY, now, turnClock } from '#model/clock.ts'
import { leftOf } from '#model/open-records.ts'
import type { Datar, ZuvEvt } from '#model/request.ts'
import pageFiles from 'virtual:page-files'
import { tableAt } from '#app/tables.ts'
import { da } from '#app/common/data/da.ts'
import { pageData, startLoading } from '#app/common/page/page.ts'
import { getLook, type Tile } from '#app/common/page/tiles.ts'
import { lineToFill } from '#app/common/record/lines.ts'
import { emptyLine } from '#app/common/record/record.ts'
import { buildRoutes } from '#app/common/route/build.ts'
import type { List } from '#app/components/list-master/list.ts'
import { getCount, getStorage } from '#app/components/list-master/loads.ts'
import { testList } from '#app/components/list-master/testing.ts'
import { once } from '#app/kit/bus.ts'
import home from '#app/pages/tabbar/tabbar-1/data.ts'
import { tilesOf } from '#app/pages/tabbar/tabbar-1/reports.calc.ts'
import { loadFigures } from '#app/pages/tabbar/tabbar-1/reports.load.ts'
import workbench from '#app/pages/tabbar/tabbar-3/data.ts'
import { insert } from '#cloud/store/index.ts'
import { Office } from '#cloud/posting/testing.ts'
import { testServer } from '#cloud/testing.ts'

/** The app's requests call the server's code directly, without a network. */
const server = vi.hoisted(() => ({ ask: async (_: Datar): Promise<any> => undefined }))
// Vitest moves this call above the imports, so the factory may use only what vi.hoisted has
// already created. The real ask is put into server later, in beforeAll.
vi.mock('#app/common/request/request.ts', async (original) => ({
  ...(await original<object>()),
  async zuvData({ datar, list }: ZuvEvt) {
    const reply = await server.ask(datar)
    // For a list the caller gets the rows themselves, or false if there are none. Without list, or
    // if the reply has no data, it gets the whole reply.
    return list && reply.data ? reply.data.length > 0 && reply.data : reply
  },
  // Asks for the first page only, with 500 rows unless the caller sets a size, and turns a reply
  // without data into an empty array.
  rowsOf: async (datar: Datar) =>
    (await server.ask({ ...datar, M_action: datar.M_action ?? 'ChaXun', page: 1, pageSize: datar.pageSize ?? 500 }))
      .data ?? [],
}))

const GROUP = 'pages/tabbar/tabbar-5/group'
/**
 * What differs between selling and buying: the table of the records, the one of their lines, the
 * one of the payments, and the page that lists open debts.
 */
const sides = {
  customer: { items: 'T_outProduct', lines: 'T_outDetail', money: 'T_inMoney', page: `${GROUP}/finance/inMoney` },
  supplier: { items: 'T_inProduct', lines: 'T_inDetail', money: 'T_outMoney', page: `${GROUP}/finance/outMoney` },
}
type Side = keyof typeof sides

interface Debt {
  side: Side
  partner: string
  names: string
  /**
   * Fixed when the trade is made, and below 0 if the discount exceeds the sum. A discount given
   * later, on a receipt, does not change it.
   */
  due: number
  /**
   * The sum of the payment lines before their discount, so a discounted last payment still settles
   * the debt in full.
   */
  paid: number
}
interface Job {
  names: string
  pieces: number
  done: number
  price: number
  /**
   * Set when no worker gets paid for the remaining pieces. The job then no longer waits, although
   * done stays below pieces.
   */
  isUnpaid?: boolean
}
const debts: Debt[] = []
const jobs: Job[] = []
/**
 * Money that really moved, which is each payment less its discount.
 */
const cash = { customer: 0, supplier: 0 }
/** For each worker, the selling price of the pieces that he has made. */
const pieceWork: Record<string, number> = {}

let office: Office
beforeAll(async () => {
  // The clock is set before the first record is stored, so that the records get their times from
  // the played weeks and not from the day of the test run.
  turnClock(chinaTime(2026, 3, 9, 8))
  const world = await testServer()
  const boss = await world.person('boss')
  const gid = await world.foundCompany(boss, '青木工坊')
  office = new Office(world, boss, gid)
  // From here on, each request of the app runs as the boss.
  server.ask = ({ tbname, M_action, ...more }) => boss.ask(tbname, M_action, more)
  Object.assign(da, { uid: boss.uid, gid, groupInfo: { _id: gid, uid: boss.uid } })
  da.pageRout = buildRoutes(pageFiles, tableAt)
  const people = ['木棉文具', '云朵烘焙', '松针纸业'].map((nickname) => ({ _id: nickname, nickname, gid }))
  await insert(world.db, 'T_groupBook', people)
  await insert(
    world.db,
    'T_staff',
    ['沈秋分', '罗惊蛰', '白小满'].map((name) => ({ _id: name, name, gid, state: '1' })),
  )
  await insert(world.db, 'T_Product', [{ _id: 'bag', name: '布袋', unit: '只', existCount: 9000, gid }])
  // Vitest calls the returned function after the tests, which resets the clock.
  return () => turnClock()
})

const later = (days: number) => turnClock(now() + days * DAY)

/**
 * Opens a list as a user would and returns it with its rows in tbData and its totals in
 * countedSums. The page size is raised before the rows are loaded, so that they fit into one page.
 */
async function open(page: string, option: string, id = office.gid): Promise<List> {
  const list = testList(tableAt(page)!)
  await startLoading({ [option]: id }, list.fa, `/${page}/`)
  Object.assign(list.fa, { pageSize: 500 })
  await getStorage(list, id, option)
  await getCount(list)
  return list
}

const debtsOn = (side: Side, partner?: string) =>
  debts.filter((one) => one.side === side && (!partner || one.partner === partner))
/** Less than 0 if the workshop owes the customer. */
const stillDue = ({ due, paid }: Debt) => (due > 0 ? Math.max(difference(due, paid), 0) : difference(due, paid))
/**
 * A debt of 5500 with 5500 paid gives 0 and is closed. One of -30 stays open, since the workshop
 * still owes that sum.
 */
const openDebts = (side: Side, partner?: string) => debtsOn(side, partner).filter((one) => stillDue(one) !== 0)
const total = (numbers: number[]) => sum(...numbers)
const jobsWithoutWorker = () => jobs.filter(({ pieces, done, isUnpaid }) => !isUnpaid && done < pieces)

/**
 * Recomputes each figure from the book and compares it with what the app loads afresh. Callers
 * must update the book first, or the comparison fails although the app is right.
 */
async function checkAgainstPaper() {
  const figures = await loadFigures(home.mainData)
  const tile = (title: string) => total(figures.sums[title] ?? [])
  for (const side of ['customer', 'supplier'] as const) {
    const { page } = sides[side]
    const partners = [...new Set(openDebts(side).map(({ partner }) => partner))]
    const expected = partners.map((partner) => {
      // This name hides the function open, but only inside the callback.
      const open = openDebts(side, partner)
      return [partner, total(open.map(stillDue)), open.length]
    })
    const summary = await open(page, 'NoEndId')
    // Both sides are sorted, so the order of the rows is not tested. The summary has one row for
    // each partner, and p_ids must equal the number of his open debts.
    expect(summary.tbData.map((row) => [row.supplier, row.dueAmount, row.p_ids]).sort()).toEqual(expected.sort())
    const all = total(openDebts(side).map(stillDue))
    expect(summary.countedSums).toMatchObject({ count: partners.length, summation: all })
    for (const partner of partners) {
      const items = await open(page, 'supplierId', partner)
      const ofHis = openDebts(side, partner).map((one) => [one.names, stillDue(one)])
      expect(items.tbData.map((row) => [row.names, leftOf(row, 'dueAmount')]).sort()).toEqual(ofHis.sort())
      expect(items.countedSums).toMatchObject({
        count: ofHis.length,
        summation: total(openDebts(side, partner).map(stillDue)),
      })
    }
    expect(tile(side === 'customer' ? '未收' : '未付')).toBe(all)
    // Turnover also counts settled and negative debts: once all four sales are entered it is 5500
    // + 900 + 0 - 30 = 6370.
    expect(tile(side === 'customer' ? '销售额' : '采购')).toBe(total(debtsOn(side).map(({ due }) => due)))
    expect(tile(side === 'customer' ? '收入' : '开支')).toBe(cash[side])
  }
  const balance = tilesOf(home.mainData, figures).find(({ title }) => title === '结余')
  // Each side is rounded before the subtraction: 3000 received and 1000.45 spent give 3000 - 1000
  // = 2000.
  expect(balance?.val).toBe(`${difference(round(cash.customer, 0), round(cash.supplier, 0))}元`)
  const output = figures.output!.map(({ name, data }) => [name, total(data)])
  // A worker without any pieces must be absent from the figures, since a sum of 0 would not match
  // the missing key.
  expect(Object.fromEntries(output)).toEqual(pieceWork)

  // A line is recognised by its remark, into which trade writes the name of the job.
  const work = await open(`${GROUP}/production/outProduct/detail`, 'waitId')
  const pieces = jobsWithoutWorker().map((one) => [one.names, one.pieces - one.done])
  expect(work.tbData.map((row) => [row.remark, leftOf(row, 'quantity')]).sort()).toEqual(pieces.sort())
  expect(work.countedSums).toMatchObject({
    count: pieces.length,
    sumquantity: total(pieces.map(([, one]) => Number(one))),
  })

  // Works on a copy, because getLook writes the counts into the tiles it is given.
  const tiles = structuredClone(workbench.drawerData.noapp).filter(({ cardTbname }) => cardTbname) as Tile[]
  // The listener is registered before getLook starts, so the event cannot be missed.
  const counted = new Promise<void>((resolve) => once('getNewCount', () => resolve()))
  getLook(tiles, undefined, pageData(workbench))
  await counted
  // These badges count single debts, whereas the count of the summary list above counts partners.
  expect(Object.fromEntries(tiles.map(({ cnName, count }) => [cnName, count]))).toEqual({
    未结计件: pieces.length,
    应收汇总: openDebts('customer').length,
    应付汇总: openDebts('supplier').length,
  })
}

/**
 * Saves a sale or a purchase with one line, enters it in the book and checks everything. A
 * discount of 60 on 2 × 30 equals the sum and raises no question, while 50 on 1 × 20 raises one.
 */
async function trade(side: Side, partner: string, names: string, quantity: number, unitPrice: number, discount = 0) {
  const amount = quantity * unitPrice
  const line = { productId: { _id: 'bag' }, quantity, unit: '只', unitPrice, amount, remark: names }
  const form = office.new({ supplier: partner, supplier_fid: partner, names, discount, detail: [line] })
  // the server asks about a discount above the sum
  expect(await office.saveAndAgree(sides[side].items, form)).toHaveLength(discount > Math.max(amount, 0) ? 1 : 0)
  // For the boards this is 20 × 130 - 0.55 = 2599.45, for the refund 20 - 50 = -30.
  const due = difference(Math.max(amount, 0), discount)
  debts.push({ side, partner, names, due, paid: 0 })
  // Only sales create work. The free sample does so too, although its debt is 0 and never open.
  if (side === 'customer') jobs.push({ names, pieces: quantity, done: 0, price: unitPrice })
  await checkAgainstPaper()
}

/** Begins a receipt for a debt: its line has the sum that is still due. */
async function receiptFor({ side, partner, names }: Debt) {
  const fa = pageData(tableAt(sides[side].page))
  await startLoading({ id: office.gid }, fa, `/${sides[side].page}/`)
  // The debt must still be open, or its partner's list has no row for it.
  const item = (await open(sides[side].page, 'supplierId', partner)).tbData.find((row) => row.names === names)!
  const line = lineToFill(item, { template: emptyLine(fa) })
  return office.new({ supplier: partner, supplier_fid: partner, names, detail: [line] })
}

/**
 * Returns the entry of the book itself, so callers can change it in place. Names must therefore be
 * unique over both sides.
 */
const debtOf = (names: string) => debts.find((one) => one.names === names)!

/**
 * Pays a debt through a receipt that the app has prefilled. Without an amount the whole rest is
 * paid. The returned form can be saved again as a correction, or its record deleted.
 */
async function pay(names: string, amount?: number, discount = 0) {
  const debt = debtOf(names)
  const form = await receiptFor(debt)
  const [line] = form.record.detail
  expect(toNumber(line.amount)).toBe(stillDue(debt))
  if (amount !== undefined) Object.assign(line, { unitPrice: amount, amount })
  form.record.discount = discount
  const paid = toNumber(line.amount)
  const { messages } = await office.save(sides[debt.side].money, form)
  // The debt falls by the full amount, the cash changes by the amount less the discount: the last
  // 1200 for the wardrobes with a discount of 200 bring in 1000.
  debt.paid = sum(debt.paid, paid)
  cash[debt.side] = sum(cash[debt.side], paid, -discount)
  // stillDue already includes this payment here: 3000 paid on 5500 gives a message about 2500, and
  // a full payment gives none.
  expect(messages).toEqual(stillDue(debt) ? [`还差${stillDue(debt)}，仍列为未结`] : [])
  await checkAgainstPaper()
  return { form, paid, discount }
}

/**
 * Books pieces made by a worker, or all that are left if no number is given. The 1500 bags are
 * made as 600, 500 and the remaining 400.
 */
async function work(name: string, names: string, pieces?: number) {
  const job = jobs.find((one) => one.names === names)!
  const fa = pageData(tableAt(`${GROUP}/production/work`))
  await startLoading({ id: office.gid }, fa, `/${GROUP}/production/work/`)
  const waits = await open(`${GROUP}/production/outProduct/detail`, 'waitId')
  const line = lineToFill(
    waits.tbData.find(({ remark }) => remark === names)!,
    { template: emptyLine(fa), isPieceWork: true },
  )
  expect(line.quantity).toBe(job.pieces - job.done)
  if (pieces) line.quantity = pieces
  const form = office.new({ supplier: name, supplier_fid: name, names, detail: [line] })
  await office.save('T_work', form)
  job.done += line.quantity
  // Valued at the selling price: 600 bags at 0.6 add 360.
  pieceWork[name] = sum(pieceWork[name], line.quantity * job.price)
  await checkAgainstPaper()
}

test('after each step of four weeks all lists, sums and badges are right', async () => {
  await trade('customer', '木棉文具', '衣柜', 11, 500)
  await trade('customer', '云朵烘焙', '提袋', 1500, 0.6)
  await trade('supplier', '松针纸业', '板材', 20, 130, 0.55)
  await trade('supplier', '松针纸业', '胶水', 3, 20)

  later(3)
  const first = await pay('衣柜', 3000)
  const boards = await pay('板材', 1000.45)
  await work('沈秋分', '提袋', 600)

  // a sample is free, and for the next delivery the workshop owes the customer 30
  later(4)
  await trade('customer', '云朵烘焙', '样品', 2, 30, 60)
  await trade('customer', '云朵烘焙', '退差价', 1, 20, 50)

  // two colleagues see that 2500 are still due, and each enters a receipt of 1500: the server refuses one of them
  later(3)
  // Both receipts are prepared before either is saved, so both start from the same rest of 2500.
  const both = await Promise.all([receiptFor(debtOf('衣柜')), receiptFor(debtOf('衣柜'))])
  for (const { record } of both) Object.assign(record.detail[0], { unitPrice: 1500, amount: 1500 })
  const outcomes = await Promise.allSettled(both.map((form) => office.save('T_inMoney', form)))
  // Either receipt may win, hence the sorting. The book then gets 1500 once, which leaves 1000.
  expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  debtOf('衣柜').paid += 1500
  cash.customer += 1500
  await checkAgainstPaper()

  // the user corrects a receipt from 3000 to 2800, and deletes a payment that never reached the supplier
  later(2)
  Object.assign(first.form.record.detail[0], { unitPrice: 2800, amount: 2800 })
  // 5500 - 2800 - 1500 = 1200.
  expect((await office.save('T_inMoney', first.form)).messages).toEqual(['还差1200，仍列为未结'])
  debtOf('衣柜').paid -= 200
  cash.customer -= 200
  await checkAgainstPaper()
  await office.remove('T_outMoney', boards.form.record._id)
  // The deleted payment was the only one for the boards, so the whole 2599.45 is due again.
  debtOf('板材').paid = 0
  cash.supplier = difference(cash.supplier, boards.paid)
  await checkAgainstPaper()

  await work('罗惊蛰', '提袋', 500)
  later(12)
  await work('白小满', '提袋')
  await work('白小满', '衣柜', 4)

  // no worker is paid for the sample, nor for the last seven wardrobes, which the workshop has bought ready-made
  const lines = await open(`${GROUP}/production/outProduct/detail`, 'waitId')
  // Only lines that still wait are found here, which are the 2 samples and the 7 wardrobes left
  // after 4 of 11 were made.
  const ids = lines.tbData.flatMap(({ _id, remark }) => (['样品', '衣柜'].includes(remark) ? _id : []))
  const matchObj = { _id: { $in: ids }, gid: office.gid }
  await office.person.ask('T_outDetail', 'XiuGai', { matchObj, contentObj: { noCalculate: 1 } })
  // The book follows the change made directly on the stored lines, so these jobs drop out of
  // jobsWithoutWorker.
  for (const job of jobs) if (['样品', '衣柜'].includes(job.names)) job.isUnpaid = true
  await checkAgainstPaper()

  await pay('衣柜', undefined, 200)
  // Leaves 599.45, which the next call pays without naming an amount.
  await pay('板材', 2000)
  await pay('板材')
  await pay('胶水', undefined, 10)
  await pay('提袋')
  // The refund of -30 was never paid out, so it alone stays open. The sample had nothing due from
  // the start.
  expect(openDebts('customer').map(({ names }) => names)).toEqual(['退差价'])
  expect(openDebts('supplier')).toEqual([])
})
