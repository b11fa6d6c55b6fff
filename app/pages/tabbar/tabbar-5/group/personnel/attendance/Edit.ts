import { now } from '#model/clock.ts'
import { editPage } from '#app/templates/editPage.ts'
import { lastMonth } from '../../finance/salary/pay-month.calc.ts'
import data from './data.ts'

export default editPage(data, {
  save: 'checked',
  start(fa, opid) {
    if (opid === 'id') Object.assign(fa.Col, lastMonth(now(), '考勤'))
  },
})
