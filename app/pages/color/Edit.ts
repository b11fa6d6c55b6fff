/*
 * Makes the edit form of the colour table and sets its tools in `start`.
 */
import { tools } from '#app/words/tools.ts'
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

export default editPage(data, {
  addSuffix: ' 新增',
  savedSuffix: ' 详情',
  start(fa) {
    fa.tool = tools('excelout', 'excelin', 'save', 'print', 'share')
  },
})
