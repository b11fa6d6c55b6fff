/** Records and queries get their time from this clock, in the app and on the server, so that tests can set the time. */
let stoppedAt: number | undefined

export const now = () => stoppedAt ?? Date.now()

/** For tests: stops the clock at this time. Without a time it goes on. */
export function turnClock(to?: number) {
  stoppedAt = to
}

export const DAY = 86400_000
const EIGHT_HOURS = 8 * 3600_000

/** The parts of a time as a clock in China shows them, whatever the phone's own zone says. */
export function chinaParts(time: number) {
  const date = new Date(time + EIGHT_HOURS)
  return {
    year: date.getUTCFullYear(),
    month: date.getUTCMonth() + 1,
    day: date.getUTCDate(),
    hour: date.getUTCHours(),
    minute: date.getUTCMinutes(),
    second: date.getUTCSeconds(),
    weekday: date.getUTCDay(),
  }
}

export const chinaTime = (year: number, month: number, day = 1, hour = 0, minute = 0, second = 0) =>
  Date.UTC(year, month - 1, day, hour, minute, second) - EIGHT_HOURS

export const startOfChinaDay = (time: number) => Math.floor((time + EIGHT_HOURS) / DAY) * DAY - EIGHT_HOURS
