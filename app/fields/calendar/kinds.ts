/** The three column types for dates: `calendar` stores milliseconds, the others store texts. */
import { formatDate } from '#model/dates.ts'

interface Kind {
  timed: boolean
  pattern: string
  toStored: (time: number) => unknown
}

const text = (pattern: string) => (time: number) => formatDate(time, pattern).data

const kinds: Record<string, Kind> = {
  calendar: { timed: true, pattern: 'YYYY-MM-DD hh:mm', toStored: (time) => time },
  datetime: { timed: true, pattern: 'YYYY-MM-DD hh:mm', toStored: text('YYYY-MM-DD hh:mm:ss') },
  date: { timed: false, pattern: 'YYYY-MM-DD', toStored: text('YYYY-MM-DD') },
}

export const kindOf = (type: string): Kind => kinds[type] ?? kinds.calendar!
