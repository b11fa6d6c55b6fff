import { now } from '#model/clock.ts'
import { getAttData } from '#app/components/type-master/fun.ts'
import { editPage } from '#app/templates/editPage.ts'
import { lastMonth, monthName, monthOfRecord } from '../../finance/salary/pay-month.calc.ts'
import data from './data.ts'

/** A pay run needs an attendance sheet. A firm without an attendance machine saves one without lines. */
const WITHOUT_PUNCHES = '没有考勤数据。不用考勤机的，没有明细也可保存，再结算工资'

/** The server makes the lines of a new attendance sheet: one for each worker who has punched in the chosen month. */
export default editPage(data, {
  save: 'checked',
  newRecord: () => lastMonth(now(), '考勤'),
  makeLines: {
    month: monthOfRecord,
    fields: ({ salaryDate }) => ({ names: monthName(salaryDate, '考勤') }),
    async lines({ salaryDate, detail }) {
      const { lines, msg } = await getAttData(salaryDate)
      if (lines.length) return msg ? { lines, warning: msg } : { lines, notice: '操作完成' }
      return { lines, notice: msg || (detail.length ? '操作完成' : WITHOUT_PUNCHES) }
    },
  },
})
