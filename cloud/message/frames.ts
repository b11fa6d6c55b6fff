/** What the server does with the frames that come to it. */
import { PING, readFrame, RECEIPT, writeNotice, type Receiver } from '#model/socket.ts'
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

type Kind = (heard: Heard, to: Receiver, payload: string) => Promise<unknown>

/** Word of a message, which is confirmed to its sender once it has reached a device. */
export const wordOf = (sender: string, receiver: string, message: string): News => ({
  to: { uid: receiver },
  text: writeNotice(sender, '', message),
  receipt: { to: { uid: sender }, text: [RECEIPT, message, receiver].join('_') },
})

/** By what the receiver's last part says. */
const kinds: Record<string, Kind> = {
  '': ({ lines, line }, { uid }, payload) => lines.tell(wordOf(line.uid, uid, payload)),

  async print({ db, callers, lines, line }, to, payload) {
    const order = { job: payload, userID: to.uid, terminal: to.terminal, platform: to.platform }
    if (await mayPrint(db, await callers.user(line.uid), order))
      await lines.tell({ to, text: writeNotice(line.uid, 'print', payload) })
  },
}

export async function answer(heard: Heard, text: string) {
  if (text === PING) return heard.line.send(PING)
  const frame = readFrame(text)
  if (!frame?.receiver.uid || !frame.payload.trim()) return
  const { receiver, payload } = frame
  if (Object.hasOwn(kinds, receiver.kind)) await kinds[receiver.kind]!(heard, receiver, payload)
}
