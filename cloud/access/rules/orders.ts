/** Print orders go to terminals of the sender's own company, by whatever way they travel. */
import type { Doc } from '#model/request.ts'
import type { Caller } from '#cloud/caller/caller.ts'
import { findOne, type Database } from '#cloud/store/index.ts'

interface Order {
  job: unknown
  /** The terminal's user, its name and its platform. */
  userID: unknown
  terminal: unknown
  platform: unknown
}

export async function mayPrint(db: Database, me: Caller, { job, ...terminal }: Order): Promise<boolean> {
  if (![job, ...Object.values(terminal)].every((one) => typeof one === 'string' && one !== '')) return false
  const gid = (await findOne(db, 'T_print', { _id: job }))?.gid
  if (!me.companies.get(gid)?.belongs) return false
  // only the user himself can have written a terminal's record in his own name
  return !!(await findOne(db, 'T_online', { gid, ...terminal, uid: terminal.userID }))
}

/** As it is kept among the messages, for terminals that are not there yet. */
export const orderIn = ({ content, receiptUsid, receipName, receipTerminal }: Doc): Order => ({
  job: String(content).split('€')[0],
  userID: receiptUsid,
  terminal: receipName,
  platform: receipTerminal,
})
