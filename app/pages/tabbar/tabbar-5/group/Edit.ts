import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

export default editPage(data, {
  save: 'checked',
  otherSuffix: '详情',
  start(fa) {
    fa.config.rightIcon = ''
  },
})
