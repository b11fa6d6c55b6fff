/** Whom a line is about, where not he was picked but something of his. */
import { isNumeric } from '#model/amount.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { rowsOf } from '#app/common/request/request.ts'

/** A punch that was entered by hand knows its person; one of a machine has only his number, perhaps without its zeros. */
export async function namedBy({ linesNameBy = '', quote }: PageData, picked: Doc): Promise<Doc> {
  const { [linesNameBy]: number, [`${linesNameBy}_fid`]: _id, name } = picked
  const { selTbname = '' } = quote.tb_options!.columns.find(({ id }) => id === linesNameBy)!
  const matchObj = _id ? { _id } : { [linesNameBy]: isNumeric(number) ? Number(number) : number }
  const [person] = await rowsOf({ tbname: selTbname, matchObj: { ...matchObj, gid: da.gid }, pageSize: 1 })
  return person ?? { _id, name }
}
