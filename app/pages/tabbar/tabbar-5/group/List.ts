import { getGroupInfo } from '#app/common/session/company.ts'
import { listPage } from '#app/templates/listPage.ts'
import data from './data.ts'

export default listPage(data, {
  titleSuffix: '列表',
  // the active company may be the deleted one
  afterDeletion: () => getGroupInfo().catch(() => {}),
})
