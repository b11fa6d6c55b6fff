/** Attendance machines know workers by number only. So a worker with punches can't be deleted, or lose his number. */
import { jobNumberOf } from '#model/numbers.ts'
import { placeOf } from '#app/tables.ts'
import { lockRows, Refusal } from '#cloud/store/index.ts'
import { hasPunches, renumber } from './punches.ts'
import { recordsToDelete, IN_USE, targetsOf, nameIfSeveral } from './targets.ts'
import { contentOf } from './ordinary.ts'
import type { Writer } from '#cloud/caller/writer.ts'

const TABLE = 'T_staff'

/**
 * A person keeps his punches when his number changes. If he has punches, his number can't be emptied: they would count
 * for the next person who gets it.
 */
export const keepPunches: Writer = async (write, writeAsUsual) => {
  const content = contentOf(write.datar.contentObj)
  if (!('jobNum' in content)) return writeAsUsual(write)
  const { jobNum } = content
  const number = jobNumberOf({ jobNum })
  const staff = await lockRows(write.db, TABLE, await targetsOf(write))
  const renumbered = staff.filter((one) => jobNumberOf(one) && jobNumberOf(one) !== number)
  for (const one of renumbered)
    if (!number && (await hasPunches(write.db, one))) throw new Refusal(`${one.name}已有考勤数据，工号不能为空`, 409)
  const reply = await writeAsUsual(write)
  for (const one of renumbered) await renumber(write.db, one, jobNum)
  return reply
}

export const refuseIfPunched: Writer = async (write, writeAsUsual) => {
  const ids = (await recordsToDelete(write)).map(({ _id }) => _id)
  // while these people are locked, colleagues can't enter punches for them
  const staff = ids.length ? await lockRows(write.db, TABLE, ids) : []
  for (const one of staff)
    if (await hasPunches(write.db, one))
      throw new Refusal(nameIfSeveral(staff, one) + IN_USE + placeOf(TABLE)!.data.keptInUse, 409)
  return writeAsUsual(write)
}
