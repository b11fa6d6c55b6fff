import { isEmptyFilter, type Doc, type Filter } from '#model/request.ts'
import { policyOf } from '#cloud/access/index.ts'
import { companyOf } from '#cloud/access/rules/policy.ts'
import { find } from '#cloud/store/index.ts'
import type { Write } from '#cloud/caller/writer.ts'

/** The filter for the records that a write is about, as far as its user may change or delete them. */
export async function targetsOf({ db, me, datar }: Write): Promise<Filter> {
  const { tbname, M_action, matchObj = {}, contentObj } = datar
  const right = M_action === 'ShanChu' ? 'remove' : 'edit'
  const record = (contentObj ?? {}) as Doc
  const rows = await policyOf(tbname)[right](me, { db, match: matchObj, ...companyOf(matchObj), record })
  return rows ? { $and: [matchObj, rows === true ? {} : rows] } : NO_RECORD
}

const NO_RECORD: Filter = { $or: [] }

export const IN_USE = '不能删除已经被使用的记录，'

const NAMES = ['name', 'nickname', 'groupname']

/** A user who deletes several records at once reads which one must stay. */
export const nameAmong = (records: Doc[], one: Doc) => {
  const name = records.length > 1 && NAMES.map((field) => one[field]).find(Boolean)
  return name ? `${name}：` : ''
}

/** What the user wants to delete and may, with the names and numbers by which he knows these records. */
export const recordsToDelete = async (write: Write): Promise<Doc[]> =>
  isEmptyFilter(write.datar.matchObj)
    ? []
    : find(write.db, write.datar.tbname, await targetsOf(write), { fields: ['_id', 'gid', 'jobNum', ...NAMES] })
