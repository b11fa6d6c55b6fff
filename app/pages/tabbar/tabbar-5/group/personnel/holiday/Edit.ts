import { DAY } from '#model/clock.ts'
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

const START_COLUMN = data.tb_options.columns.findIndex(({ id }) => id === 'startDate')

export default editPage(data, {
  addSuffix: '申请',
  otherSuffix: '详情',
  lockedOnceStored: [],
  calculate(event) {
    const [column, , leave] = event ?? []
    // a leave that would end before it begins lasts one day, until the user chooses another end
    if (column === START_COLUMN && leave.endDate && leave.startDate > leave.endDate)
      leave.endDate = leave.startDate + DAY
  },
})
