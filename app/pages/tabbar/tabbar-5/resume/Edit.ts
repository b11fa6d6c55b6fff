/*
 * Makes the résumé form; opened with `EditId`, it is titled 我的简历 instead of its usual title.
 */
import { editPage } from '#app/templates/editPage.ts'
import { fillPersonSamples } from '../person-form.calc.ts'
import data from './data.ts'

export default editPage(data, {
  start(fa, opid) {
    if (opid === 'EditId') fa.config.title = `我的${data.tb_options.tbname}`
  },
  calculate(event, fa) {
    fillPersonSamples(event, fa)
  },
})
