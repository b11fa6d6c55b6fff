import type { Doc, Filter } from '#model/request.ts'

/** The user who saves or deletes a voucher, the network address of his device, and what he may do. */
export interface Clerk {
  uid: string
  /** The company in whose books the voucher stands. */
  gid: string
  address: string
  otherCompanies: string[]
  /** Returns a filter for the vouchers that he may add, change or remove. Throws if he lacks that right. */
  requireRight: (right: 'add' | 'edit' | 'remove', tbname: string, record?: Doc) => Promise<Filter>
  /** Returns a filter for the records of which he may read every field; false if there are no such records. */
  sees: (tbname: string) => Promise<Filter | false>
  refuseIdsOfOtherCompanies: (tbname: string, records: Doc[]) => Promise<void>
  /** Adds goods that he has typed on a line, if he may add goods. Returns their ids. */
  addGoods: (tbname: string, records: Doc[]) => Promise<string[]>
  askApproval: (tbname: string, _id: string) => Promise<void>
  /** If he has changed his own claim, it waits for his superiors' answer again. Returns the fields that say so. */
  askApprovalAgain: (tbname: string, before: Doc) => Promise<Doc | undefined>
}
