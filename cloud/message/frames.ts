/** What the server does with the frames that come to it. */
import { BEHIND_ADDRESS, PING, readFrame, RECEIPT, type Receiver } from '#model/socket.ts'
import type { Callers } from '#cloud/account/callers.ts'
import type { Database } from '#cloud/store/index.ts'
import type { Line, Lines } from './lines.ts'
import { mayPrint } from './orders.ts'

interface Heard {
  db: Database
  callers: Callers
  lines: Lines
  /** On which it was said, and by whom. */
  line: Line
}

type Kind = (heard: Heard, to: Receiver, payload: string) => Promise<unknown>

const notice = ({ uid }: Line, kind: string, payload: string) => `${uid}|${kind}${BEHIND_ADDRESS}${payload}`

/** By what the receiver's last part says. */
const kinds: Record<string, Kind> = {
  ''({ lines, line }, { uid }, payload) {
    const receipt = { to: { uid: line.uid }, text: [RECEIPT, payload, uid].join('_') }
    return lines.tell({ to: { uid }, text: notice(line, '', payload), receipt })
  },

  async print({ db, callers, lines, line }, to, payload) {
    const order = { job: payload, userID: to.uid, terminal: to.terminal, platform: to.platform }
    if (await mayPrint(db, await callers.user(line.uid), order))
      await lines.tell({ to, text: notice(line, 'print', payload) })
  },
}

export async function answer(heard: Heard, text: string) {
  if (text === PING) return heard.line.send(PING)
  const frame = readFrame(text)
  if (!frame?.receiver.uid || !frame.payload.trim()) return
  const { receiver, payload } = frame
  if (Object.hasOwn(kinds, receiver.kind)) await kinds[receiver.kind]!(heard, receiver, payload)
}
