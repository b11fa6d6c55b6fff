/** Tells when the punches of a shift may come, and to which day a punch belongs. */
import { DAY, startOfChinaDay } from './clock.ts'
import { timeOfDay } from './dates.ts'
import type { Doc } from './request.ts'

export const DAY_SECONDS = 86_400

/** Seconds after the midnight of the day on which the shift begins. A night shift ends beyond 24:00. */
export interface Windows {
  shift: Doc
  start: number
  end: number
  /** A punch within `up` means that the worker has come, one within `down` that he has gone. */
  up: [number, number]
  down: [number, number]
}

/** Seconds. For a shift from 8:00, punches from 6:00 to 10:00 count, unless the shift names a time for them. */
const AROUND = 7200

const HOURS = ['start', 'end', 'upStart', 'upEnd', 'downStart', 'downEnd'] as const

export function windowsOf(shift: Doc): Windows {
  const [start, end, upStart, upEnd, downStart, downEnd] = HOURS.map((field) => secondsOf(shift[field])) as [
    number,
    number,
    number,
    number,
    number,
    number,
  ]
  const isOvernight = (isFilled(shift.downEnd) ? downEnd : end) < start
  const startsEveningBefore = !isOvernight && isFilled(shift.upEnd) && upEnd < upStart
  const notBefore = (earlier: number, time: number) => (isOvernight && time < earlier ? time + DAY_SECONDS : time)
  const endOfShift = notBefore(start, end)
  const given = (field: string, time: number, usual: number) => (isFilled(shift[field]) ? time : usual)
  return {
    shift,
    start,
    end: endOfShift,
    up: [
      given('upStart', startsEveningBefore ? upStart - DAY_SECONDS : upStart, start - AROUND),
      given('upEnd', notBefore(upStart, upEnd), start + AROUND),
    ],
    down: [
      given('downStart', notBefore(start, downStart), endOfShift - AROUND),
      given('downEnd', notBefore(start, downEnd), endOfShift + AROUND),
    ],
  }
}

const isFilled = (value: unknown) => value !== undefined && value !== null && value !== ''

/**
 * Users also type 8 for 8:00, and 8.30 for 8:30. A text such as 八点 becomes NaN, and no punch lies in a window that
 * begins or ends with NaN.
 */
function secondsOf(value: unknown): number {
  const text = String(value ?? '')
    .trim()
    .replace(/[.。](?=[0-5]\d$)/, ':')
  const [hour, minute] = /^\d{1,2}$/.test(text) ? [Number(text), 0] : (timeOfDay(text) ?? [])
  return hour === undefined ? Number(text) : hour * 3600 + minute! * 60
}

/** Finds hours that can't be read, such as 8.5 or 八点. */
export const unreadableHours = (shift: Doc) =>
  HOURS.map((field) => shift[field]).filter((value) => isFilled(value) && secondsOf(value) % 60 !== 0)

export const isIn = (time: number, [from, to]: [number, number]) => from <= time && time <= to

interface Day {
  times: number[]
  /** Shifts for which the worker has punched in. */
  come: Set<Windows>
}

/**
 * Returns the punches of each day. The key is the midnight at which the day begins. `punches` must be sorted by time,
 * and begin some days before the first day that the caller needs. Where one shift ends and another begins, earlier
 * punches show whether the worker comes or goes.
 */
export function punchesByDay(punches: number[], shifts: Windows[]): Map<number, number[]> {
  const days = new Map<number, Day>()
  const hasCome = (midnight: number, shift: Windows) => days.get(midnight)?.come.has(shift) ?? false
  const isGoing = (midnight: number, seconds: number) =>
    shifts.some((shift) => isIn(seconds, shift.down) && hasCome(midnight, shift))

  function midnightOf(time: number) {
    const today = startOfChinaDay(time)
    const [yesterday, tomorrow] = [today - DAY, today + DAY]
    const nights = shifts.filter(({ down }) => secondsAfter(yesterday, time) <= down[1])
    const isAtNightWork = nights.some((night) => hasCome(yesterday, night))
    if (isAtNightWork) return yesterday
    const now = secondsAfter(today, time)
    const comesForTomorrow = shifts.some(({ up }) => isIn(secondsAfter(tomorrow, time), up))
    if (comesForTomorrow && !isGoing(today, now)) return tomorrow
    // if a punch fits none of today's shifts, it ends yesterday's night shift, even if the worker forgot to punch in
    return nights.length && !shifts.some(({ up, down }) => isIn(now, up) || isIn(now, down)) ? yesterday : today
  }

  for (const time of punches) {
    const midnight = midnightOf(time)
    const seconds = secondsAfter(midnight, time)
    // a punch that ends one shift does not begin another one at the same time
    const isEnd = isGoing(midnight, seconds)
    const day = days.get(midnight) ?? { times: [], come: new Set() }
    days.set(midnight, day)
    day.times.push(seconds)
    for (const shift of isEnd ? [] : shifts) if (isIn(seconds, shift.up)) day.come.add(shift)
  }
  return new Map([...days].sort(([a], [b]) => a - b).map(([day, { times }]) => [day, times]))
}

const secondsAfter = (midnight: number, time: number) => Math.floor((time - midnight) / 1000)
