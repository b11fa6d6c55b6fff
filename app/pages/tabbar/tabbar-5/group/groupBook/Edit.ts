import { editPage } from '#app/templates/editPage.ts'
import { bindAccount, fillSamples } from '../../person-form.calc.ts'
import data from './data.ts'
import { sampleFields } from './samples.calc.ts'

export default editPage(data, {
  // the names of a stored contact cannot change, since deliveries, receipts and payments repeat the short one
  lockedOnceStored: ['nickname', 'username'],
  calculate(event, fa) {
    fillSamples(event, fa, sampleFields)
  },
  afterPick: bindAccount,
})
