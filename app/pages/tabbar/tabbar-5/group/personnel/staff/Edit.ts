import { editPage } from '#app/templates/editPage.ts'
import { bindAccount, samplePerson } from '../../../person-form.calc.ts'
import data from './data.ts'
import powerless from './powerless.question.ts'

export default editPage(data, {
  locked: [],
  question: powerless,
  calculate(event, fa) {
    samplePerson(event, fa)
    // stored punches name the worker by this number, so the user cannot change it any more
    if (event?.[2].used) fa.tb_options!.columns.find(({ id }) => id === 'jobNum')!.readOnly = true
  },
  selected(event, fa) {
    const [, , record, account] = event
    bindAccount(event, fa)
    record.name ||= account.nickname || ''
  },
})
