import type { Doc, Filter } from '#model/request.ts'
import type { Saved } from '#model/voucher.ts'
import { call, isRefused, type CloudError } from '#app/kit/cloud.ts'
import { toast, waitBriefly } from '#app/kit/dialogs.ts'
import type { PageData } from '../data/com.ts'
import { companyOf, ownerOf } from '../data/owner.ts'
import { readsAll } from '../page/rights.ts'
import { failureOf, MAYBE_DELETED, NOTHING_TO_TELL } from '../request/failure.ts'
import { request, rowsOf, zuvData } from '../request/request.ts'

/**
 * A user can delete his own and his company's records. The administrator can also delete what users have written to
 * him, such as complaints.
 */
const ownersOf = (fa: PageData): Filter => (readsAll(fa) ? {} : ownerOf(fa))

/** Finds records that no other record pays, settles or names: only these can be deleted. */
export const unused = { used: { $ne: 1 } }

interface Uses {
  uses: { title: string; count: number }[]
}

let isAsking = false

/** Says how many records refer to those that the user wants to delete. Undefined if the server has not answered. */
export async function usesOf(fa: PageData, among: Filter): Promise<string | undefined> {
  // no record refers to a user's private records
  if (fa.mainID === 'uid' && !fa.rowsOf) return ''
  // the user has tapped twice: his first tap is still waiting for the answer
  if (isAsking) return undefined
  isAsking = true
  try {
    return await waitBriefly(askForUses(fa, among))
  } catch (error) {
    return void toast((error as Error).message)
  } finally {
    isAsking = false
  }
}

async function askForUses(fa: PageData, among: Filter): Promise<string | undefined> {
  if (!(await request())) return undefined
  const matchObj = { ...ownersOf(fa), ...among }
  const { uses } = await call<Uses>('getUses', { tbname: fa.tbname, matchObj })
  return uses.length ? `${uses.map(({ title, count }) => `${count}个${title}`).join('、')}在用` : ''
}

/** Returns true if the record is gone, also if a colleague has deleted it. If it still exists, a message says so. */
export async function erase(fa: PageData, _id: string): Promise<boolean> {
  const { tbname } = fa
  const matchObj = { _id, ...ownersOf(fa) }
  const reply = await zuvData({ datar: { tbname, M_action: 'ShanChu', matchObj: { ...matchObj, ...unused } } })
  if (reply?.affectedDocs) return true
  const remaining = await rowsOf({ tbname, matchObj, projectObj: { _id: 1 } })
  if (remaining.length) toast('删除失败!')
  return !remaining.length
}

/** Deletes a record with its lines, and corrects stock and balances. Returns its id, or nothing if the server refuses. */
export async function eraseVoucher(fa: PageData, { _id }: Doc): Promise<string | undefined> {
  if (!(await request())) throw NOTHING_TO_TELL
  const { tbname } = fa
  try {
    const payload = { tbname, gid: companyOf(fa), mode: 'delete', record: { _id } }
    const { id, messages } = await call<Pick<Saved, 'id' | 'messages'>>('setSave', payload, { isRepeatable: true })
    if (messages.length) toast(messages.join('\n'))
    return id
  } catch (reason) {
    const error = reason as CloudError
    toast(failureOf(tbname, error, MAYBE_DELETED))
    if (isRefused(error.status)) return undefined
    throw NOTHING_TO_TELL
  }
}
