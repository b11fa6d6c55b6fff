/*
 * Builds the form for one piece-work line, and rewrites its amount through pieceWorkPay at each
 * calculate event.
 */
import { pieceWorkPay } from '#model/piece-rate.ts'
import { linePage } from '#app/templates/linePage.ts'
import data from './data.ts'

export default linePage(data, {
  calculate(event) {
    if (!event) return
    const [, , line] = event
    line.amount = pieceWorkPay(line)
  },
})
