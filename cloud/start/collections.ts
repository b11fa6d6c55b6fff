/** The tables and indexes that the server makes at its start. */
import { places } from '#app/tables.ts'
import { references } from '#cloud/references.ts'
import { specialCollections } from '#cloud/access/index.ts'
import { ATTEMPTS } from '#cloud/account/attempts.ts'
import { CODE_COUNTS, CODES } from '#cloud/account/code.ts'
import { ACCOUNTS } from '#cloud/account/session.ts'
import { searchedFields, vouchers } from '#cloud/posting/vouchers.ts'
import type { Collection } from '#cloud/store/collections.ts'

/** Fields that get an index. For tables that are missing here, `searchedFields` lists such fields. */
const keys: Record<string, string[]> = {
  [ACCOUNTS]: ['username', 'telphone', 'my_invite_code'],
  T_staff: ['name_fid'],
  T_message: ['receiptUsid'],
  T_friend: ['nickname_fid'],
  [CODE_COUNTS]: ['telphone'],
  T_audit: ['productId'],
}

/** Messages that a user's devices have not fetched yet: `receipTime` is empty. */
const waiting: Record<string, [field: string, key: string][]> = { T_message: [['receipTime', 'receiptUsid']] }

/**
 * An index finds accounts by a part of a nickname or phone number. Companies have no such index: each payment changes
 * the company's record, and would have to change the index with it.
 */
const parts: Record<string, string[]> = { [ACCOUNTS]: ['nickname', 'telphone'] }

const times: Record<string, string[]> = { T_attData: ['attTime'], T_Product: ['moved_time'] }

export function allCollections(): Collection[] {
  const described = places.map(({ data }) => data.tbname.trim()).filter((name) => name !== '')
  const names = new Set([...described, ...specialCollections, ACCOUNTS, ATTEMPTS, CODES, CODE_COUNTS])
  return [...names].map((name) => {
    const { keys: ownKeys, numbers = undefined } = keys[name] ? { keys: keys[name] } : searchedFields(name)
    const listsOpen = vouchers.some(({ due, itemTable }) => due && itemTable === name)
    const allKeys = [...ownKeys, ...holdingFields(name)]
    return { name, keys: allKeys, numbers, waiting: waiting[name], times: times[name], parts: parts[name], listsOpen }
  })
}

/** Before deleting a record, the server seeks its id in these fields. Lists of ids (`selSupplierArr`) get no index. */
const holdingFields = (name: string) =>
  references.flatMap(({ tbname, column, field, preventsDeletion }) =>
    tbname === name && preventsDeletion && column.type !== 'selSupplierArr' ? field : [],
  )
