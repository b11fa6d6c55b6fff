import type { Datar, Doc } from '#model/request.ts'
import { toast, waitFor } from '#app/kit/dialogs.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { GONE } from '#app/common/request/failure.ts'
import { zuvData } from '#app/common/request/request.ts'
import { recordFilter } from '#app/common/page/rights.ts'

const hasText = (value: unknown) => (typeof value === 'string' || Array.isArray(value)) && value.length > 0

/** Saves the about page, which has no record editor. Returns the record if it was stored. */
export async function UpdateAll(record: Doc, { _id, ...content }: Doc, fa: PageData): Promise<Doc | undefined> {
  const { tbname } = fa
  const firstField = fa.headArr && fa.headArr[1][0]
  if (firstField && hasText(content[firstField])) {
    const send = (datar: Pick<Datar, 'M_action' | 'matchObj'>) =>
      waitFor(zuvData({ datar: { tbname, contentObj: content, ...datar }, typed: true }), '正在更新...')
    if (!_id) record._id = (await send({ M_action: 'TianJia' })).id
    // If the answer to an earlier `TianJia` got lost, the server has stored the older text, and the repeated `TianJia`
    // has not replaced it. So `XiuGai` sends the present text.
    const reply = await send({ M_action: 'XiuGai', matchObj: recordFilter(fa, record._id) })
    if (reply?.updated) {
      toast('操作已完成！')
      return record
    }
    toast(`记录未保存！\n${GONE}`)
  }
  if (fa.tool.save) fa.tool.save.check = true
  da.byValue = ''
  return undefined
}
