import { now } from '#model/clock.ts'
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'
import { lastMonth } from './pay-month.calc.ts'

export default editPage(data, {
  save: 'checked',
  start(fa, opid) {
    if (opid === 'id') Object.assign(fa.Col, lastMonth(now(), '工资'))
  },
})
