/** Who saves a voucher, and what that allows him. */
import { policyOf, writeAs } from '#cloud/access/index.ts'
import type { Write } from '#cloud/access/rules/policy.ts'
import { Refusal, type Database } from '#cloud/store/index.ts'
import type { Doc, Filter } from '#model/request.ts'

export interface Clerk {
  uid: string
  gid: string
  address: string
  /** The vouchers that he may add, change or remove; refuses who may none. */
  may: (right: 'add' | 'edit' | 'remove', tbname: string, record?: Doc) => Promise<Filter>
  /** Adds records that were typed on a line, with the rights of their own table; answers their ids. */
  add: (tbname: string, records: Doc[]) => Promise<string[]>
}

export const clerkFor = (
  tx: Database,
  { me, address, settings }: Pick<Write, 'me' | 'address' | 'settings'>,
  gid: string,
): Clerk => ({
  uid: me.uid,
  gid,
  address,
  async may(right, tbname, record) {
    const answer = me.uid && gid && (await policyOf(tbname)[right](me, { db: tx, match: { gid }, gid, record }))
    if (!answer) throw new Refusal('权限不足')
    return answer === true ? {} : answer
  },
  async add(tbname, records) {
    const contentObj = records.map((record) => ({ ...record, gid }))
    const write = { db: tx, me, address, settings, datar: { tbname, M_action: 'TianJia' as const, contentObj } }
    return (await writeAs(write)).ids!
  },
})
