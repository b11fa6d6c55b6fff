import type { Doc, Filter } from '#model/request.ts'

/** Who saves a voucher, and what that allows him. */
export interface Clerk {
  uid: string
  gid: string
  address: string
  /** The other companies in which he works. */
  others: string[]
  /** The vouchers that he may add, change or remove; refuses who may none. */
  may: (right: 'add' | 'edit' | 'remove', tbname: string, record?: Doc) => Promise<Filter>
  /** Finds those of a table's records of which he may read everything; nothing when there are none. */
  sees: (tbname: string) => Promise<Filter | false>
  /** Refuses records that name what belongs to another company. */
  keepsToOwn: (tbname: string, records: Doc[]) => Promise<void>
  /** Adds records that were typed on a line, with the rights of their own table; answers their ids. */
  add: (tbname: string, records: Doc[]) => Promise<string[]>
  /** Has those asked who are to approve what he has entered. */
  askApproval: (tbname: string, _id: string) => Promise<void>
  /** The same, where he has changed it since: `before` is what was asked for. Resolves what that changes in the record. */
  askAgain: (tbname: string, before: Doc) => Promise<Doc | undefined>
}
