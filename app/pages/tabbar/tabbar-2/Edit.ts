import { modal } from '#app/kit/dialogs.ts'
import { later } from '#app/kit/life.ts'
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

/** What the user notes about a friend, who does not see it. */
export default editPage(data, {
  selected([, , , account]) {
    if (account?.nickname) later(1000, () => void modal({ content: `已绑定 ${account.nickname}`, showCancel: false }))
  },
})
