import type { Doc, Filter } from '#model/request.ts'

/** Who saves a voucher, and what that allows him. */
export interface Clerk {
  uid: string
  gid: string
  address: string
  /** The vouchers that he may add, change or remove; refuses who may none. */
  may: (right: 'add' | 'edit' | 'remove', tbname: string, record?: Doc) => Promise<Filter>
  /** Adds records that were typed on a line, with the rights of their own table; answers their ids. */
  add: (tbname: string, records: Doc[]) => Promise<string[]>
}
