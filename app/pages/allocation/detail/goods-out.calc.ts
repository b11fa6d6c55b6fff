/** Lines of deliveries to customers, for the pages of this folder. No other page has a link to these pages yet. */
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import { takesFromStock } from '#app/words/goods-lines.ts'
import { emptyRecord } from '#app/words/heads.ts'
import data from './data.ts'

export const goodsOut = {
  ...data,
  tbname: 'T_outDetail',
  ...takesFromStock,
}

const USUAL_PRICE = '1002'

export const emptyLine = (owner: { uid: string; gid: string }): Doc => ({
  ...emptyRecord(data.tb_options.columns),
  ...owner,
  unitpriceoption: USUAL_PRICE,
  register_date: now(),
  up_time: now(),
})
