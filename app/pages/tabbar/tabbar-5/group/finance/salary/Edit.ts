import { now } from '#model/clock.ts'
import { payable } from '#model/pay.ts'
import { salary } from '#app/components/type-master/fun.ts'
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'
import { lastMonth, monthOfRecord } from './pay-month.calc.ts'

/** The form of a pay run. Whichever department the user chooses, the server makes lines for the whole staff. */
export default editPage(data, {
  save: 'checked',
  newRecord: () => lastMonth(now(), '工资'),
  makeLines: {
    month: monthOfRecord,
    fields: (record) => ({ names: `${monthOfRecord(record)}月工资` }),
    isReady: ({ structure_fid }) => Boolean(structure_fid),
    async lines({ salaryDate }) {
      const { lines, msg } = await salary(salaryDate)
      return lines ? { lines, warning: msg } : { notice: msg }
    },
    derived: (line) => ({ amount: payable(line) }),
  },
})
