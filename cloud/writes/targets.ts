import { isEmptyFilter, type Doc, type Filter } from '#model/request.ts'
import { policyOf } from '#cloud/access/index.ts'
import { companyOf } from '#cloud/access/rules/policy.ts'
import { find } from '#cloud/store/index.ts'
import type { Write } from '#cloud/caller/writer.ts'

/** The filter for those records that the request names and the user may change or delete. */
export async function targetsOf({ db, me, datar }: Write): Promise<Filter> {
  const { tbname, M_action, matchObj = {}, contentObj } = datar
  const right = M_action === 'ShanChu' ? 'remove' : 'edit'
  const record = (contentObj ?? {}) as Doc
  const rows = await policyOf(tbname)[right](me, { db, match: matchObj, ...companyOf(matchObj), record })
  return rows ? { $and: [matchObj, rows === true ? {} : rows] } : NO_RECORD
}

const NO_RECORD: Filter = { $or: [] }

export const IN_USE = '不能删除已经被使用的记录，' // a reason may follow

const NAMES = ['name', 'nickname', 'groupname']

/** A user who deletes several records at once reads which one must stay. */
export const nameIfSeveral = (records: Doc[], one: Doc) => {
  const name = records.length > 1 && NAMES.map((field) => one[field]).find(Boolean)
  return name ? `${name}：` : ''
}

/** The records that the user names for deletion, and may delete. A request without a filter names none. */
export const recordsToDelete = async (write: Write): Promise<Doc[]> =>
  isEmptyFilter(write.datar.matchObj)
    ? []
    : find(write.db, write.datar.tbname, await targetsOf(write), { fields: ['_id', 'gid', 'jobNum', ...NAMES] })
