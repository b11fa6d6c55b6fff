import { pieceWorkPay } from '#model/piece-rate.ts'
import { linePage } from '#app/templates/linePage.ts'
import data from './data.ts'

export default linePage(data, {
  calculate(event) {
    if (event) event[2].amount = pieceWorkPay(event[2])
  },
})
