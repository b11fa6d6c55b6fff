import { isEmptyFilter, lateSaveKeys, type Doc, type Filter } from '#model/request.ts'
import { policyOf } from '#cloud/access/index.ts'
import { companyOf, either, nobody, type Rule } from '#cloud/access/rules/policy.ts'
import { find, isUnchangedSince, saveKeyOf } from '#cloud/store/index.ts'
import type { Write } from '#cloud/caller/writer.ts'

/** The filter for those records that the request names and the user may change or delete. */
export async function targetsOf(write: Write): Promise<Filter> {
  const { db, me, datar } = write
  const { tbname, M_action, matchObj = {}, contentObj } = datar
  const rule = M_action === 'ShanChu' ? policyOf(tbname).remove : await ruleToChange(write)
  const record = (contentObj ?? {}) as Doc
  const rows = await rule(me, { db, match: matchObj, ...companyOf(matchObj), record })
  return rows ? { $and: [matchObj, rows === true ? {} : rows] } : NO_RECORD
}

/**
 * A user who may only add records can still correct his new record if the answer to its save got lost. But records that
 * no user may change, such as share links, stay as they are.
 */
export async function ruleToChange({ db, me, datar: { tbname, matchObj, contentObj } }: Write): Promise<Rule> {
  const { add, edit } = policyOf(tbname)
  const keys = lateSaveKeys((contentObj ?? {}) as Doc).map((key) => saveKeyOf(me, key))
  const isOwnSave = edit !== nobody && (await isUnchangedSince(db, tbname, String(matchObj?._id), keys))
  return isOwnSave ? either(edit, add) : edit
}

const NO_RECORD: Filter = { $or: [] }

export const IN_USE = '不能删除已经被使用的记录，' // a reason may follow

const NAMES = ['name', 'nickname', 'groupname']

/** If the user deletes several records at once, the refusal names the one that is in use. */
export const nameIfSeveral = (records: Doc[], one: Doc) => {
  const name = records.length > 1 && NAMES.map((field) => one[field]).find(Boolean)
  return name ? `${name}：` : ''
}

/** The records that the user names for deletion, and may delete. A request without a filter names none. */
export const recordsToDelete = async (write: Write): Promise<Doc[]> =>
  isEmptyFilter(write.datar.matchObj)
    ? []
    : find(write.db, write.datar.tbname, await targetsOf(write), { fields: ['_id', 'gid', 'jobNum', ...NAMES] })
