/** The home screen shows the user what he was paid for a month, or may expect. */
import { DAY, startOfChinaDay } from '#model/clock.ts'
import type { Call } from '#cloud/call.ts'
import { Refusal } from '#cloud/store/index.ts'
import { timeFrom } from '#cloud/wages/asked-month.ts'
import { predictedLine } from '#cloud/wages/predicted.ts'

export default async function getPredict({ db, me, body }: Call) {
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  const period = { start: timeFrom(body.startDate), end: timeFrom(body.endDate) }
  if (period.end - period.start > 31 * DAY) throw new Refusal('日期错误', 400)
  // the app's period may begin a second late and end a second early, but pay is reckoned for whole days
  const days = { start: startOfChinaDay(period.start), end: startOfChinaDay(period.end - 1) + DAY }
  // a request may hold a long text in place of the company's id
  return { line: await predictedLine(db, String(body.gid).slice(0, 100), me.uid, days) }
}
