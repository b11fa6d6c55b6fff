import { now } from '#model/clock.ts'
import { getAttData } from '#app/components/type-master/fun.ts'
import { editPage } from '#app/templates/editPage.ts'
import { lastMonth, monthName, monthOfRecord } from '../../finance/salary/pay-month.calc.ts'
import data from './data.ts'

export default editPage(data, {
  save: 'checked',
  start(fa, opid) {
    if (opid === 'id') Object.assign(fa.Col, lastMonth(now(), '考勤'))
  },
  makeLines: {
    subject: monthOfRecord,
    fields: ({ salaryDate }) => ({ names: monthName(salaryDate, '考勤') }),
    async lines({ salaryDate, detail }) {
      const { lines, msg } = await getAttData(salaryDate)
      if (!lines.length && msg) return { lines, says: msg }
      const outcome = lines.length || detail.length ? '操作完成' : '没有考勤数据'
      return { lines, says: [outcome, msg].filter(Boolean).join('\n') }
    },
  },
})
