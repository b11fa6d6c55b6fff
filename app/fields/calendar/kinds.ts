/** The three column types for dates: `calendar` stores milliseconds, the others store texts. */
import { formatDate } from '#model/dates.ts'

interface Kind {
  timed: boolean
  shown: string
  stored: (time: number) => unknown
}

const text = (pattern: string) => (time: number) => formatDate(time, pattern).data

const kinds: Record<string, Kind> = {
  calendar: { timed: true, shown: 'YYYY-MM-DD hh:mm', stored: (time) => time },
  datetime: { timed: true, shown: 'YYYY-MM-DD hh:mm', stored: text('YYYY-MM-DD hh:mm:ss') },
  date: { timed: false, shown: 'YYYY-MM-DD', stored: text('YYYY-MM-DD') },
}

export const kindOf = (type: string): Kind => kinds[type] ?? kinds.calendar!
