import { DAY } from '#model/clock.ts'
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

const START_COLUMN = data.tb_options.columns.findIndex(({ id }) => id === 'startDate')

export default editPage(data, {
  addSuffix: '申请',
  otherSuffix: '详情',
  lockedOnceStored: [],
  calculate(event) {
    if (event?.[0] !== START_COLUMN) return
    // a leave that would end before it begins lasts one day, until the user chooses another end
    const [, , leave] = event
    if (leave.endDate && leave.startDate > leave.endDate) leave.endDate = leave.startDate + DAY
  },
})
