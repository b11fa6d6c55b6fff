/** The pay run of the last month, less the loans of that month. */
import { money } from '#model/amount.ts'
import { DAY } from '#model/clock.ts'
import { payable } from '#model/pay.ts'
import type { Doc } from '#model/request.ts'
import type { Books } from '../books.ts'
import type { Sheet } from '../sheet.ts'
import { lastMonth, notAfterNow } from '../time.ts'

export async function pay(books: Books): Promise<Sheet[]> {
  const { start: salaryDate, end, name } = lastMonth()
  const { lines } = await books.owner.call<{ lines: Doc[] }>('salary', { gid: books.gid, salaryDate })
  // The month is half open: a loan registered exactly at `end` belongs to the next month.
  const borrowed = (worker: string) =>
    books
      .all('T_lendMoney')
      .filter((loan) => loan.supplier === worker && loan.register_date >= salaryDate && loan.register_date < end)
      .reduce((sum, { amount }) => sum + amount, 0)
  // Puts the name in place of the staff record, because the books look records up by name when
  // they save a line.
  const detail = lines.map(({ productId: staff, ...line }) => {
    // A loan of 1000 becomes -1000 in the line. Without a loan the sum is a zero, which is falsy,
    // so the field stays blank.
    const lend = -money(borrowed(staff.name)) || ''
    return { ...line, productId: staff.name, lend, amount: payable({ ...line, lend }) }
  })
  const run = { structure: '总经办', salaryDate, names: `${name}工资`, register_date: notAfterNow(end + 5 * DAY) }
  return [{ tbname: 'T_salary', rows: [{ ...run, detail }] }]
}
