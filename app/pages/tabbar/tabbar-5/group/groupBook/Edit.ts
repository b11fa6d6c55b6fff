import { editPage } from '#app/templates/editPage.ts'
import { bindAccount, fillSamples } from '../../person.calc.ts'
import data from './data.ts'
import { sampleFields } from './samples.calc.ts'

export default editPage(data, {
  // stored vouchers have these names
  locked: ['nickname', 'username'],
  calculate(event, fa) {
    fillSamples(event, fa, sampleFields)
  },
  selected: bindAccount,
})
