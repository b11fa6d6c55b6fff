/** Deleting records: what hangs on them is said before, and what a colleague has deleted already is gone, too. */
import type { Doc, Filter } from '#model/request.ts'
import type { Saved } from '#model/voucher.ts'
import { call, isRefused, type CloudError } from '#app/kit/cloud.ts'
import { toast, waitBriefly } from '#app/kit/dialogs.ts'
import type { PageData } from '../data/com.ts'
import { companyOf, ownerOf } from '../data/owner.ts'
import { readsAll } from '../page/rights.ts'
import { failureOf, MAYBE_DELETED } from '../request/failure.ts'
import { request, rowsOf, zuvData } from '../request/request.ts'

/** The records of a page's owner; what all users have written the administrator may delete. */
const ownersOf = (fa: PageData): Filter => (readsAll(fa) ? {} : ownerOf(fa))

interface Uses {
  uses: { title: string; count: number }[]
}

/**
 * What will go on naming the records, to stand below the question. Resolves nothing when they must stay, or when nobody
 * can tell, of which the user has heard.
 */
export async function usesOf(fa: PageData, among: Filter): Promise<string | undefined> {
  // a person's own records are named by nobody else's
  if (fa.mainID === 'uid' && !fa.rowsOf) return ''
  // a second tap is no second question
  if (isAsking) return undefined
  isAsking = true
  try {
    // a user who does something else meanwhile deletes nothing, and may ask about another record
    return await waitBriefly(askFor(fa, among))
  } catch (error) {
    return void toast((error as Error).message)
  } finally {
    isAsking = false
  }
}

async function askFor(fa: PageData, among: Filter): Promise<string | undefined> {
  if (!(await request())) return undefined
  const matchObj = { ...ownersOf(fa), ...among }
  const { uses } = await call<Uses>('getUses', { tbname: fa.tbname, matchObj })
  return uses.length ? `${uses.map(({ title, count }) => `${count}个${title}`).join('、')}在用` : ''
}

let isAsking = false

/** Resolves whether the record is gone; otherwise the user has been told why not. */
export async function erase(fa: PageData, _id: string): Promise<boolean> {
  const { tbname } = fa
  const matchObj = { _id, ...ownersOf(fa) }
  const reply = await zuvData({ datar: { tbname, M_action: 'ShanChu', matchObj: { ...matchObj, used: { $ne: 1 } } } })
  if (reply?.affectedDocs) return true
  const left = await rowsOf({ tbname, matchObj, projectObj: { _id: 1 } })
  if (left.length) toast('删除失败!')
  return !left.length
}

/** A voucher goes with its lines, and what they have moved is taken back. Resolves its id; nothing when it must stay. */
export async function eraseVoucher(fa: PageData, { _id }: Doc): Promise<string | undefined> {
  if (!(await request())) throw false
  const { tbname } = fa
  try {
    const payload = { tbname, gid: companyOf(fa), mode: 'delete', record: { _id } }
    const { id, messages } = await call<Pick<Saved, 'id' | 'messages'>>('setSave', payload, true)
    if (messages.length) toast(messages.join('\n'))
    return id
  } catch (reason) {
    const error = reason as CloudError
    toast(failureOf(tbname, error, MAYBE_DELETED))
    if (isRefused(error.status)) return undefined
    throw false
  }
}
