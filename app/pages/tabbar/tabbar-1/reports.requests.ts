/** The requests of the home tab's reports. Months begin at midnight in China. */
import { dueIn, leftIn, OPEN } from '#model/open-records.ts'
import type { Datar, Filter } from '#model/request.ts'
import { labelOf, startOfMonth } from './own-pay-month.calc.ts'

type Request = Partial<Datar> & { tbname: string }

const MONTHS_SHOWN = 6
const EIGHT_HOURS = 28_800_000
/** More customers than any company has: the chart adds up all of them. */
const ALL = 1_000_000

const startsOfMonths = (time: number) =>
  Array.from({ length: MONTHS_SHOWN }, (_, at) => startOfMonth(time, at + 1 - MONTHS_SHOWN))

export const monthsUpTo = (time: number) => startsOfMonths(time).map(labelOf)

const within = (time: number): Filter => ({ $gte: startsOfMonths(time)[0], $lt: startOfMonth(time, 1) })

const month = { $dateToString: { format: '%Y-%m', date: { $add: ['$register_date', EIGHT_HOURS] } } }

export const monthlySums = (tbname: string, onlyUnpaid: boolean, gid: string, time: number): Request => ({
  tbname,
  M_action: 'ChaXunFLSUM',
  matchObj: { gid, register_date: within(time), ...(onlyUnpaid && OPEN) },
  pushObj: { _id: month, amount: { $sum: (onlyUnpaid ? leftIn : dueIn)('dueAmount') } },
  sortText: '_id',
})

/** Each record of piece work with its month, its worker, its lines, and the delivery lines that they refer to. */
export const pieceWork = (gid: string, time: number): Request => ({
  tbname: 'T_work',
  M_action: 'ChaXunSum',
  matchObj: { gid, register_date: within(time) },
  lookArr: [
    { from: 'T_staff', localField: 'supplier_fid', foreignField: '_id', as: 'quote1' },
    { from: 'T_workDetail', localField: '_id', foreignField: 'sid', as: 'detail' },
    { from: 'T_outDetail', localField: 'detail.productId', foreignField: '_id', as: 'quote2' },
  ],
  proArr: [
    { register_date: 1, supplier_fid: { $arrayElemAt: ['$quote1', 0] } },
    { register_date: month, staffName: '$supplier_fid.name', 'detail.productId': 1, 'detail.quantity': 1 },
    { _id: 0, register_date: 1, staffName: 1, detail: 1, 'quote2._id': 1, 'quote2.quantity': 1, 'quote2.amount': 1 },
  ],
  page: undefined,
  pageSize: undefined,
})

export const salesByCustomer = (gid: string): Request => ({
  tbname: 'T_outProduct',
  M_action: 'ChaXunFLSUM',
  matchObj: { gid, register_date: { $ne: '' } },
  pushObj: { _id: '$supplier', amount: { $sum: dueIn('dueAmount') } },
  sortText: 'amount',
  pageSize: ALL,
})
