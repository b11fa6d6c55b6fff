import { da } from '#app/common/data/da.ts'
import { settings } from '#app/common/data/settings.ts'
import ProvePhone from '#app/components/check-card/prove-phone.vue'
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

export default editPage(data, {
  save: 'checked',
  question: ProvePhone,
  start(fa) {
    // the numbers of these two are the server's settings
    const isFixed = da.uid === settings.adminUid || da.userInfo.username === settings.demoUsername
    if (isFixed) fa.tb_options!.columns.find(({ id }) => id === 'telphone')!.readOnly = true
  },
})
