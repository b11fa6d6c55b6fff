import { editPage } from '#app/templates/editPage.ts'
import { bindAccount, fillSamples } from '../../person-form.calc.ts'
import data from './data.ts'
import { sampleFields } from './samples.calc.ts'

export default editPage(data, {
  // deliveries, receipts and payments keep a copy of the short name, `nickname`
  lockedOnceStored: ['nickname', 'username'],
  calculate(event, fa) {
    fillSamples(event, fa, sampleFields)
  },
  afterPick: bindAccount,
})
