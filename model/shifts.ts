/** When the punches of a shift may come, and to which day a punch belongs. */
import { DAY, startOfChinaDay } from './clock.ts'
import { timeOfDay } from './dates.ts'
import type { Doc } from './request.ts'

/** In seconds. */
export const A_DAY = 86_400

/**
 * In seconds after the midnight of the day on which the shift begins: a shift that ends on the next morning counts on
 * past 24:00, and a punch on the evening before lies below 0.
 */
export interface Windows {
  shift: Doc
  start: number
  end: number
  /** A punch in `up` says that a worker has come for the shift, one in `down` that he has gone. */
  up: [number, number]
  down: [number, number]
}

/** Where a shift does not say when its punches count, they do for so many seconds before and after its two times. */
const AROUND = 7200

export function windowsOf(shift: Doc): Windows {
  const [start, end, upStart, upEnd, downStart, downEnd] = [
    shift.start,
    shift.end,
    shift.upStart,
    shift.upEnd,
    shift.downStart,
    shift.downEnd,
  ].map(secondsOf) as [number, number, number, number, number, number]
  const isOvernight = (isFilled(shift.downEnd) ? downEnd : end) < start
  const isFromEvening = !isOvernight && isFilled(shift.upEnd) && upEnd < upStart
  const after = (time: number, before: number) => (isOvernight && time < before ? time + A_DAY : time)
  const over = after(end, start)
  const given = (field: string, time: number, usual: number) => (isFilled(shift[field]) ? time : usual)
  return {
    shift,
    start,
    end: over,
    up: [
      given('upStart', isFromEvening ? upStart - A_DAY : upStart, start - AROUND),
      given('upEnd', after(upEnd, upStart), start + AROUND),
    ],
    down: [
      given('downStart', after(downStart, start), over - AROUND),
      given('downEnd', after(downEnd, start), over + AROUND),
    ],
  }
}

const isFilled = (value: unknown) => value !== undefined && value !== null && value !== ''

/** A user may type 8 for 8:00. Where he has typed no time, the shift's punches do not count. */
function secondsOf(value: unknown): number {
  const text = String(value ?? '').trim()
  const [hour, minute] = /^\d{1,2}$/.test(text) ? [Number(text), 0] : (timeOfDay(text) ?? [])
  return hour === undefined ? Number(text) : hour * 3600 + minute! * 60
}

export const isIn = (time: number, [from, to]: [number, number]) => from <= time && time <= to

interface Day {
  /** The punches, in seconds after its midnight. */
  times: number[]
  /** The shifts for which the worker has punched in. */
  come: Set<Windows>
}

/**
 * The punches of each day, by its midnight. Where one shift ends when another begins, earlier punches tell which of the
 * two a punch is about: so `punches`, the oldest first, begin a few days before those that are wanted.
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
    if (nights.some((night) => hasCome(yesterday, night))) return yesterday
    const now = secondsAfter(today, time)
    const isEarly = shifts.some(({ up }) => isIn(secondsAfter(tomorrow, time), up))
    if (isEarly && !isGoing(today, now)) return tomorrow
    // he has forgotten to punch in the evening, unless this can be about a shift of today
    return nights.length && !shifts.some(({ up, down }) => isIn(now, up) || isIn(now, down)) ? yesterday : today
  }

  for (const time of punches) {
    const midnight = midnightOf(time)
    const seconds = secondsAfter(midnight, time)
    // this punch ends a shift: it does not say that he has come for one that begins around the same time
    const isEnd = isGoing(midnight, seconds)
    const day = days.get(midnight) ?? { times: [], come: new Set() }
    days.set(midnight, day)
    day.times.push(seconds)
    for (const shift of isEnd ? [] : shifts) if (isIn(seconds, shift.up)) day.come.add(shift)
  }
  return new Map([...days].sort(([a], [b]) => a - b).map(([day, { times }]) => [day, times]))
}

const secondsAfter = (midnight: number, time: number) => Math.floor((time - midnight) / 1000)
