/** Loads the figures of the active company from those tables that the user may see. */
import { now } from '#model/clock.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { mayLook } from '#app/common/page/rights.ts'
import { bestCustomers, byMonth, outputByStaff, withSalesValue } from './reports.calc.ts'
import type { Figures, ReportTile } from './reports.calc.ts'
import { salesByCustomer, monthsUpTo, pieceWork, monthlySums } from './reports.requests.ts'

/** The chart of each worker's output is only for users who may see all three tables. */
const TABLES_OF_OUTPUT = ['T_work', 'T_staff', 'T_outProduct']

export async function loadFigures(tiles: ReportTile[]): Promise<Figures> {
  const { gid } = da
  const time = now()
  const months = monthsUpTo(time)
  const sumOf = async ({ title, tbname, noCol: onlyUnpaid }: ReportTile): Promise<[string, number[]]> => [
    title,
    byMonth(await rowsOf(monthlySums(tbname!, Boolean(onlyUnpaid), gid, time)), months),
  ]
  const [sums, output, customers] = await Promise.all([
    Promise.all(tiles.filter(({ tbname }) => tbname && mayLook(tbname)).map(sumOf)),
    TABLES_OF_OUTPUT.every(mayLook)
      ? rowsOf(pieceWork(gid, time)).then((work) => outputByStaff(work.map(withSalesValue), months))
      : undefined,
    mayLook('T_outProduct') ? rowsOf(salesByCustomer(gid)).then(bestCustomers) : undefined,
  ])
  return { months, sums: Object.fromEntries(sums), output, customers }
}
