/** A ticket for the message socket: its address ends up in logs, where the sign-in token must not stand. */
import { ticketFor } from '#cloud/account/session.ts'
import type { Call } from '#cloud/call.ts'
import { Refusal } from '#cloud/store/index.ts'

export default async function ticket({ me, token }: Call) {
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  return { ticket: ticketFor(token) }
}
