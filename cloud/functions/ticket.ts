/** Gives a ticket for the message socket: the socket's address is logged, and must not hold the sign-in token. */
import { ticketFor } from '#cloud/account/session.ts'
import type { Call } from '#cloud/call.ts'
import { Refusal } from '#cloud/store/index.ts'

export default async function ticket({ me, token }: Call) {
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  return { ticket: ticketFor(token) }
}
