import { modal } from '#app/kit/dialogs.ts'
import { later } from '#app/kit/life.ts'
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

/** The user's notes about a friend. The friend does not see them. */
export default editPage(data, {
  selected([, , , account]) {
    if (account?.nickname) later(1000, () => void modal({ content: `已绑定 ${account.nickname}`, showCancel: false }))
  },
})
