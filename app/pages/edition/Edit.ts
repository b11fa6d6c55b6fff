import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'
import { newVersion } from './new-version.calc.ts'

export default editPage(data, {
  save: 'checked',
  start(fa, opid) {
    if (opid === 'id') Object.assign(fa.Col, newVersion())
  },
})
