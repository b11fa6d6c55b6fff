/** Finds a number for a new record, without reserving it. `taken`: the numbers of other new rows on the same form. */
import { placeOf } from '#app/tables.ts'
import { numberingOf } from '#model/numbers.ts'
import type { NextNumber } from '#model/numbers.ts'
import type { Call } from '#cloud/call.ts'
import { policyOf, viewsOf } from '#cloud/access/index.ts'
import { nextFreeNumber } from '#cloud/posting/numbers.ts'
import { withTimeLimit, Refusal } from '#cloud/store/index.ts'

const isText = (value: unknown): value is string => typeof value === 'string' && value.length <= 100

export default async function nextNumber({ db, me, body }: Call): Promise<NextNumber> {
  const { tbname, gid, field, param, record, taken } = body
  if (!me.uid) throw new Refusal('请先登陆!!!', 401)
  const options = isText(tbname) ? placeOf(tbname)?.data.tb_options : undefined
  const column = options?.columns.find(({ id }) => id === field)
  if (!options || !column || !isText(gid) || typeof record !== 'object') throw new Refusal('请求有误', 400)
  const limitedDb = withTimeLimit(db)
  const may = (right: 'add' | 'edit') =>
    policyOf(tbname)[right](me, { db: limitedDb, match: { gid }, gid, record: { gid } })
  if (!(await may('add')) && !(await may('edit'))) throw new Refusal('权限不足')
  const place = {
    tx: limitedDb,
    table: { ...options, title: options.tbname, tbname },
    gid,
    field,
    record: { ...record },
  }
  const numbering = numberingOf(column)
  if (numbering) return nextFreeNumber({ ...place, param: numbering.param ?? {} }, numbering.name, taken)
  // Codes of records that the user may not see count as free. If the server skipped such a code, he would learn that
  // the record exists.
  const viewOf = viewsOf(limitedDb, me, { tbname, M_action: 'ChaXun', matchObj: { gid } })
  return nextFreeNumber({ ...place, param: { ...param }, viewOf }, 'EngCodeNumber', taken)
}
