/** Each row of a chat is a message. The first message, and the first after a pause, have the time above them. */
import type { LogItem } from '#model/chat.ts'
import { now } from '#model/clock.ts'
import { gettime } from '#app/common/text/dateUtil.ts'

const LONG_PAUSE = 300_000

export interface ChatRow {
  item: LogItem
  time: string
  /** If messages that follow each other have failed for the same reason, only the last of them shows it. */
  whyNotSent: string
}

export const chatRows = (items: LogItem[]): ChatRow[] =>
  items.map((item, at) => {
    const [previous, next] = [items[at - 1], items[at + 1]]
    // some stored messages have no time
    const pauses = !previous || item.createTime - previous.createTime > LONG_PAUSE
    return {
      item,
      time: pauses ? gettime(item.createTime || now()) : '',
      whyNotSent: item.fault && item.fault !== next?.fault ? `未发送，${item.fault}` : '',
    }
  })
