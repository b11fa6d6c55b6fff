import { editPage } from '#app/templates/editPage.ts'
import { fillSamples, personSamples } from '../person.calc.ts'
import data from './data.ts'

export default editPage(data, {
  start(fa, opid) {
    if (opid === 'EditId') fa.config.title = `我的${data.tb_options.tbname}`
  },
  calculate(event, fa) {
    fillSamples(event, fa, personSamples)
  },
})
