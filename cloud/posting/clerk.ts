import type { Doc, Filter } from '#model/request.ts'

/** The user who saves a voucher, and what he may do. */
export interface Clerk {
  uid: string
  gid: string
  address: string
  /** The ids of the other companies in which he works. */
  others: string[]
  /** Resolves a filter for the vouchers that he may add, change or remove; refuses him when there are none. */
  may: (right: 'add' | 'edit' | 'remove', tbname: string, record?: Doc) => Promise<Filter>
  /** Resolves a filter for the records of which he may read every field; false when there are none. */
  sees: (tbname: string) => Promise<Filter | false>
  /** Refuses records that name something of another company. */
  keepsToOwn: (tbname: string, records: Doc[]) => Promise<void>
  /** Adds goods that he has typed on a line, if he may add goods. Resolves their ids. */
  add: (tbname: string, records: Doc[]) => Promise<string[]>
  /** Asks his superiors to approve what he has entered. */
  askApproval: (tbname: string, _id: string) => Promise<void>
  /** Asks them again if he asks for something else now. Resolves the fields of the record that change by this. */
  askAgain: (tbname: string, before: Doc) => Promise<Doc | undefined>
}
