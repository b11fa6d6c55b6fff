/** Times as people say them: 昨天, 去年, and the part of the day. */
import { chinaParts, now } from '#model/clock.ts'

const partsOfDay: [hour: number, name: string][] = [
  [23, '深夜'],
  [18, '晚上'],
  [15, '下午'],
  [13, '中午'],
  [9, '上午'],
  [6, '早上'],
  [0, '凌晨'],
]

const CLOCK = '{A} {t}:{ii}'
const DAY = `{Mon}月{DD}日 ${CLOCK}`

/** Numbers below this are times in seconds. As milliseconds they would mean early 1970, before the app existed. */
const SMALLEST_MILLISECONDS = 1e10

/** Takes milliseconds or seconds since 1970; a missing time gives an empty text. */
export function gettime(time: unknown): string {
  const number = Number(time)
  if (!number) return ''
  const moment = Math.abs(number) < SMALLEST_MILLISECONDS ? number * 1000 : number
  const [then, today] = [chinaParts(moment), chinaParts(now())]
  const [years, days] = [today.year - then.year, today.day - then.day]
  if (years === 0 && today.month === then.month && days >= 0 && days < 3)
    return ['', '昨天', '前天'][days] + dateFormat(moment, CLOCK)
  if (years === 0) return dateFormat(moment, DAY)
  if (years === 1 || years === 2) return (years === 1 ? '去年' : '前年') + dateFormat(moment, DAY)
  return dateFormat(moment, `{Y}-{MM}-{DD} ${CLOCK}`)
}

/** Fills in a pattern like {Y}-{MM}. Double letters give two digits, {t} the hour on a clock face, {A} 上午 or 晚上. */
export function dateFormat(date: Date | number, pattern: string): string {
  const { year, month, day, hour, minute, second } = chinaParts(Number(date))
  const onDial = hour > 12 ? hour - 12 : hour
  const values: Record<string, string | number> = {
    Y: year,
    M: month,
    MM: parseNumber(month),
    Mon: month,
    D: day,
    DD: parseNumber(day),
    h: hour,
    hh: parseNumber(hour),
    t: onDial,
    tt: parseNumber(onDial),
    A: partsOfDay.find(([from]) => hour >= from)?.[1] ?? '',
    i: minute,
    ii: parseNumber(minute),
    s: second,
    ss: parseNumber(second),
  }
  return pattern.replace(/\{(\w+)\}/g, (written, key) => String(values[key] ?? written))
}

export const parseNumber = (number: number) => (number < 10 ? `0${number}` : number)
