import { friendTools } from '#app/common/chat/friendTools.ts'
import { listPage } from '#app/templates/listPage.ts'
import data from './data.ts'

/** The tab with the user's friends, each with the last message. */
export default listPage(data, {
  titleSuffix: '列表',
  mode: 'friendId',
  start(fa) {
    Object.assign(fa.config, { img1: 'push.png', img2: 'read.png', img3: '', rightIcon: 'search' })
    fa.tool = friendTools()
  },
})
