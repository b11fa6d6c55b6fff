/** The last month's pay, from piece work, attendance and loans. */
import type { Doc } from '#model/request.ts'
import type { Books } from '../books.ts'
import { money } from '../record.ts'
import { DAY, lastMonth, past } from '../time.ts'

export const pay = (books: Books) => {
  const { start, end, name } = lastMonth()
  const inMonth = ({ register_date }: Doc) => register_date >= start && register_date < end
  const total = (tbname: string, supplier: string) =>
    money(
      books
        .all(tbname)
        .filter((record) => record.supplier === supplier && inMonth(record))
        .reduce((sum, { amount }) => sum + amount, 0),
    )

  /** Fixed pay and piece work, but never less than the minimum; what was borrowed goes off. */
  const lineOf = ({ name: productId, bubbDays, goodDays }: Doc) => {
    const wage = books.get('T_wage', books.get('T_position', books.get('T_staff', productId).position).wage)
    const [lead, minimum] = [wage.salary, wage.minSalary]
    const count = total('T_work', productId)
    const lend = -total('T_lendMoney', productId)
    const amount = money(Math.max(lead + count, minimum) + lend)
    return { productId, bubbDays, goodDays, minimum, lead, count, lend, amount }
  }

  const run = { structure: '总经办', salaryDate: start, names: `${name}工资`, register_date: past(end + 5 * DAY) }
  return [{ tbname: 'T_salary', rows: [{ ...run, detail: books.all('T_attendanceDetail').map(lineOf) }] }]
}
