import { isAdministrator, isOnTrial } from '#app/common/page/rights.ts'
import ProvePhone from '#app/components/check-card/prove-phone.vue'
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

/** The form on which a user changes his profile. */
export default editPage(data, {
  save: 'checked',
  question: ProvePhone,
  start(fa) {
    // The phone numbers of the administrator and the trial account stand in the server's settings. If a user changed one
    // of them here, the server would change it back at its next start.
    if (isAdministrator() || isOnTrial()) fa.tb_options!.columns.find(({ id }) => id === 'telphone')!.readOnly = true
  },
})
