/** What the server does with the frames that come to it. */
import { PING, readFrame, RECEIPT, writeNotice } from '#model/socket.ts'
import type { Callers } from '#cloud/account/callers.ts'
import type { Database } from '#cloud/store/index.ts'
import type { Line, Lines, News } from './lines.ts'
import { mayPrint } from '#cloud/access/rules/orders.ts'

interface Heard {
  db: Database
  callers: Callers
  lines: Lines
  /** On which it was said, and by whom. */
  line: Line
}

/** Word of a message, which is confirmed to its sender once it has reached a device. */
export const wordOf = (sender: string, receiver: string, message: string): News => ({
  to: { uid: receiver },
  text: writeNotice(sender, '', message),
  receipt: { to: { uid: sender }, text: [RECEIPT, message, receiver].join('_') },
})

/** A phone asks whether its line still lives, and sends print orders; word of messages comes from the server alone. */
export async function answer({ db, callers, lines, line }: Heard, text: string) {
  if (text === PING) return line.send(PING)
  const { receiver: to, payload = '' } = readFrame(text) ?? {}
  if (to?.kind !== PRINT) return
  const order = { job: payload, userID: to.uid, terminal: to.terminal, platform: to.platform }
  if (await mayPrint(db, await callers.user(line.uid), order))
    await lines.tell({ to, text: writeNotice(line.uid, PRINT, payload) })
}

const PRINT = 'print'
