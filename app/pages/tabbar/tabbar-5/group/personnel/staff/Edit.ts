import { editPage } from '#app/templates/editPage.ts'
import { bindAccount, fillPersonSamples } from '../../../person-form.calc.ts'
import data from './data.ts'
import positionWithoutRights from './position-without-rights.question.ts'

export default editPage(data, {
  lockedOnceStored: [],
  question: positionWithoutRights,
  calculate(event, fa) {
    fillPersonSamples(event, fa)
    // this has no effect yet: the server never sets `used` for a worker, so the user can always change the job number
    const [, , record] = event ?? []
    if (record?.used) fa.tb_options!.columns.find(({ id }) => id === 'jobNum')!.readOnly = true
  },
  afterPick(event, fa) {
    const [, , record, account] = event
    bindAccount(event, fa)
    record.name ||= account.nickname || ''
  },
})
