import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'
import { fillExamples } from './examples.calc.ts'

const NAME = 0

export default editPage(data, {
  start(fa, opid) {
    if (opid === 'EditId') fa.config.title = `我的${data.tb_options.tbname}`
  },
  calculate(event, fa) {
    const [index, , record] = event ?? []
    if (index !== NAME || !record?.name || record._id) return
    fillExamples(record, fa.exampleName)
    fa.exampleName = record.name
  },
})
