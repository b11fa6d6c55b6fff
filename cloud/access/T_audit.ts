import { placeOf } from '#app/tables.ts'
import type { Doc } from '#model/request.ts'
import { isId } from '#model/rights.ts'
import { findOne, Refusal } from '#cloud/store/index.ts'
import { either, member, policy, position, type Rule } from './rules/policy.ts'

/**
 * When a worker asks for approval, his superior answers in these fields. `$push` is on the list because it could write
 * into any of them.
 */
const ANSWER = ['audit', 'cause', 'startDate', 'staff', '$push']

/** As long as the superior has not answered, these fields are empty or "0". */
const isAnswered = (record: Doc) => ANSWER.some((field) => record[field] && record[field] !== '0')

/** Every member of the company may ask for approval of a record that he has entered himself, and ask again. */
const forOwnRecord: Rule = async (me, ask) => {
  const { record = {} } = ask
  const { tbname, productId } = record
  const company = await member(me, ask)
  if (!company || isAnswered(record) || !isId(productId) || !placeOf(String(tbname))) return false
  const own = await findOne(ask.db, String(tbname).trim(), { _id: productId, uid: me.uid })
  // `productId` must stay the same: a user can't turn an approved request into one for another record
  return !!own && { ...(company as object), uid: me.uid, productId }
}

export default policy({
  add: either(position(['T_audit'], 'add'), forOwnRecord),
  edit: either(position(['T_audit'], 'edit'), forOwnRecord),
  check(_me, { record: { tbname } }) {
    if (tbname !== undefined && !placeOf(String(tbname))) throw new Refusal(`没有数据表：${tbname}`, 400)
  },
})
