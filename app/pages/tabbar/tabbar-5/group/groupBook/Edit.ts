import { editPage } from '#app/templates/editPage.ts'
import { bindAccount, fillSamples } from '../../person-form.calc.ts'
import data from './data.ts'
import { sampleFields } from './samples.calc.ts'

export default editPage(data, {
  // stored deliveries, receipts and payments repeat the short name, so the user can change neither of these names
  lockedOnceStored: ['nickname', 'username'],
  calculate(event, fa) {
    fillSamples(event, fa, sampleFields)
  },
  afterPick: bindAccount,
})
