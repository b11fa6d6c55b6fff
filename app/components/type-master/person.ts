/** The user adds a line to an attendance sheet by picking a clock punch. This finds the worker whose punch it is. */
import { isNumeric } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { companyOf } from '#app/common/data/owner.ts'
import { rowsOf } from '#app/common/request/request.ts'

/**
 * A punch that a user has typed or imported holds the person's id. A punch that comes from an attendance machine holds
 * only his job number, and some machines write 12 for 0012.
 */
export async function findPerson(fa: PageData, picked: Doc): Promise<Doc> {
  const { linesNameBy = '', quote } = fa
  const { [linesNameBy]: number, [`${linesNameBy}_fid`]: _id, name } = picked
  const { selTbname = '' } = quote.tb_options!.columns.find(({ id }) => id === linesNameBy)!
  const matchObj = _id ? { _id } : { [linesNameBy]: isNumeric(number) ? Number(number) : number }
  const [person] = await rowsOf({ tbname: selTbname, matchObj: { ...matchObj, gid: companyOf(fa) }, pageSize: 1 })
  return person ?? { _id, name }
}
