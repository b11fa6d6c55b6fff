/** Users send print orders only to terminals of their own company, whether by the socket or as a message. */
import type { Doc } from '#model/request.ts'
import type { Caller } from '#cloud/caller/caller.ts'
import { findOne, type Database } from '#cloud/store/index.ts'

interface Order {
  jobId: unknown
  userID: unknown
  terminal: unknown
  platform: unknown
}

export async function mayPrint(db: Database, me: Caller, { jobId, ...terminal }: Order): Promise<boolean> {
  if (![jobId, ...Object.values(terminal)].every((one) => typeof one === 'string' && one !== '')) return false
  const gid = (await findOne(db, 'T_print', { _id: jobId }))?.gid
  if (!me.companies.get(gid)?.worksThere) return false
  // `uid` is the user who has signed in at the terminal: only the server writes it, so no user can forge it
  return !!(await findOne(db, 'T_online', { gid, ...terminal, uid: terminal.userID }))
}

/** Reads the print order from a stored message, whose text begins with the print job's id and a €. */
export const printOrderIn = ({ content, receiptUsid, receipName, receipTerminal }: Doc): Order => ({
  jobId: String(content).split('€')[0],
  userID: receiptUsid,
  terminal: receipName,
  platform: receipTerminal,
})
