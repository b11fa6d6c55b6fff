import { isAdministrator, isOnTrial } from '#app/common/page/rights.ts'
import ProvePhone from '#app/components/check-card/prove-phone.vue'
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

/** The form on which a user changes his profile. */
export default editPage(data, {
  save: 'checked',
  question: ProvePhone,
  start(fa) {
    // the administrator's and the trial account's phone numbers are settings: the server's next start undoes a change
    if (isAdministrator() || isOnTrial()) fa.tb_options!.columns.find(({ id }) => id === 'telphone')!.readOnly = true
  },
})
