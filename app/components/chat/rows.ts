/** A conversation as it is read: what was said, under the time where a pause lies before it, and what was not sent. */
import type { LogItem } from '#model/chat.ts'
import { now } from '#model/clock.ts'
import { gettime } from '#app/common/text/dateUtil.ts'

const PAUSE = 300_000

export interface ChatRow {
  item: LogItem
  /** Empty without a pause. */
  time: string
  /** Why this message and those before it wait; once for all of them. */
  note: string
}

export const chatRows = (items: LogItem[]): ChatRow[] =>
  items.map((item, at) => {
    const [before, after] = [items[at - 1], items[at + 1]]
    const pauses = !before || item.createTime - before.createTime > PAUSE
    return {
      item,
      time: pauses ? gettime(item.createTime || now()) : '',
      note: item.fault && item.fault !== after?.fault ? `未发送，${item.fault}` : '',
    }
  })
