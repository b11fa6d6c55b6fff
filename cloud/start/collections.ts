/** Every collection that the server keeps, with the fields by which records are found across companies. */
import { places } from '#app/tables.ts'
import { references } from '#cloud/references.ts'
import { specialCollections } from '#cloud/access/index.ts'
import { ATTEMPTS } from '#cloud/account/attempts.ts'
import { CODE_COUNTS, CODES } from '#cloud/account/code.ts'
import { ACCOUNTS } from '#cloud/account/session.ts'
import { searchedFields, vouchers } from '#cloud/posting/vouchers.ts'
import type { Collection } from '#cloud/store/collections.ts'

const keys: Record<string, string[]> = {
  [ACCOUNTS]: ['username', 'telphone', 'my_invite_code'],
  T_staff: ['name_fid'],
  T_message: ['receiptUsid'],
  T_friend: ['nickname_fid'],
  [CODE_COUNTS]: ['telphone'],
  T_audit: ['productId'],
}

/** What is still to be taken by whom. */
const waiting: Record<string, [field: string, key: string][]> = { T_message: [['receipTime', 'receiptUsid']] }

/** Who looks for people whom he doesn't know yet looks through all of them. Companies are fewer, and each voucher changes one. */
const parts: Record<string, string[]> = { [ACCOUNTS]: ['nickname', 'telphone'] }

const times: Record<string, string[]> = { T_attData: ['attTime'], T_Product: ['moved_time'] }

export function allCollections(): Collection[] {
  const described = places.map(({ data }) => data.tbname.trim()).filter((name) => name !== '')
  const names = new Set([...described, ...specialCollections, ACCOUNTS, ATTEMPTS, CODES, CODE_COUNTS])
  return [...names].map((name) => {
    const { keys: own, numbers = undefined } = keys[name] ? { keys: keys[name] } : searchedFields(name)
    const [waits, spans, pieces] = [waiting[name], times[name], parts[name]]
    const settled = vouchers.some(({ due, names }) => due && names === name)
    const all = [...own, ...holdingFields(name)]
    return { name, keys: all, numbers, waiting: waits, times: spans, parts: pieces, settled }
  })
}

/** Before somebody is deleted, all that could name him is asked. */
const holdingFields = (name: string) =>
  references.flatMap(({ tbname, column, field, holds }) =>
    tbname === name && holds && column.type !== 'selSupplierArr' ? field : [],
  )
