import { modal } from '#app/kit/dialogs.ts'
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

/** What the user notes about a friend, who does not see it. */
export default editPage(data, {
  defaults: false,
  selected([, , picked]) {
    if (!picked?.nickname) return
    const content = `已绑定 ${picked.nickname}`
    this.$life.later(1000, () => void modal({ content, showCancel: false }))
  },
})
