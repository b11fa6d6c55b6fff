import { isAdministrator, isOnTrial } from '#app/common/page/rights.ts'
import ProvePhone from '#app/components/check-card/prove-phone.vue'
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

/** The form on which a user changes his profile. */
export default editPage(data, {
  save: 'checked',
  question: ProvePhone,
  start(fa) {
    // the server knows the administrator and the trial account by these numbers: they must not change
    if (isAdministrator() || isOnTrial()) fa.tb_options!.columns.find(({ id }) => id === 'telphone')!.readOnly = true
  },
})
