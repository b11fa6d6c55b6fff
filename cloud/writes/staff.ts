/** What hangs on a member of staff besides the record: punches by his number, and the books by his id. */
import { jobNumberOf } from '#model/numbers.ts'
import type { Doc } from '#model/request.ts'
import { findOne, lockRows, Refusal } from '#cloud/store/index.ts'
import { hasPunches, renumber } from './punches.ts'
import { doomed, meant, named } from './meant.ts'
import { contentOf } from './ordinary.ts'
import type { Write, Writer } from '#cloud/caller/writer.ts'

const TABLE = 'T_staff'

/**
 * Whoever gets another number keeps his punches. That nobody gets a colleague's is asked before. Without one they would
 * be nobody's, and then those of whoever gets it next.
 */
export const takePunchesAlong: Writer = async (write, ordinarily) => {
  const content = contentOf(write.datar.contentObj)
  if (!('jobNum' in content)) return ordinarily(write)
  const { jobNum } = content
  const number = jobNumberOf({ jobNum })
  const staff = await lockRows(write.db, TABLE, await meant(write))
  const renumbered = staff.filter((one) => jobNumberOf(one) && jobNumberOf(one) !== number)
  for (const one of number ? [] : renumbered)
    if (await hasPunches(write.db, one)) throw new Refusal(`${one.name}已有考勤数据，工号不能为空`, 409)
  const reply = await ordinarily(write)
  for (const one of renumbered) await renumber(write.db, one, jobNum)
  return reply
}

/** Where the books name somebody: piece work, claims, loans, attendance and pay. */
const naming: [tbname: string, field: string][] = [
  ['T_work', 'supplier_fid'],
  ['T_declareMoney', 'supplier_fid'],
  ['T_lendMoney', 'supplier_fid'],
  ['T_attendanceDetail', 'productId'],
  ['T_salaryDetail', 'productId'],
]

export const unlessKnown: Writer = async (write, ordinarily) => {
  const ids = (await doomed(write)).map(({ _id }) => _id)
  // whoever enters a punch for one of them at this moment has come before or waits, and finds him gone
  const staff = ids.length ? await lockRows(write.db, TABLE, ids) : []
  for (const one of staff)
    if (await isKnown(write, one))
      throw new Refusal(`${named(staff, one)}不能删除已经被使用的记录，请将状态改为“离司”`, 409)
  return ordinarily(write)
}

async function isKnown({ db }: Write, one: Doc) {
  for (const [tbname, field] of naming) if (await findOne(db, tbname, { gid: one.gid, [field]: one._id })) return true
  return hasPunches(db, one)
}
