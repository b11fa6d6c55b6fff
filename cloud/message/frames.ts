/** The short texts on the socket: a device asks whether it is still connected, or sends another device a print job. */
import { PING, readFrame, MESSAGE_ARRIVED, writeNotice } from '#model/socket.ts'
import { mayPrint } from '#cloud/access/rules/orders.ts'
import type { Callers } from '#cloud/account/callers.ts'
import type { Database } from '#cloud/store/index.ts'
import { sendNotices, type Connection, type Notice } from './connections.ts'

interface Sender {
  db: Database
  callers: Callers
  connection: Connection
}

/** Tells the receiver's devices of a chat message. Once one of them has got this notice, the writer gets a receipt. */
export const noticeOfMessage = (sender: string, receiver: string, messageId: string): Notice => ({
  to: { uid: receiver },
  text: writeNotice(sender, '', messageId),
  receipt: { to: { uid: sender }, text: [MESSAGE_ARRIVED, messageId, receiver].join('_') },
})

export async function handleFrame({ db, callers, connection }: Sender, text: string) {
  if (text === PING) return connection.send(PING)
  const { receiver: to, payload = '' } = readFrame(text) ?? {}
  if (to?.kind !== PRINT) return
  const order = { jobId: payload, userID: to.uid, terminal: to.terminal, platform: to.platform }
  if (await mayPrint(db, await callers.byId(connection.uid), order))
    await sendNotices(db, { to, text: writeNotice(connection.uid, PRINT, payload) })
}

const PRINT = 'print'
