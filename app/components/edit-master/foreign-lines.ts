import { foreignTo, isRecord, partnerField } from '#model/posting.ts'
import { linesOf } from '#model/voucher.ts'
import { toast } from '#app/kit/dialogs.ts'
import { columnsOf, idsOf } from '#app/common/record/columns.ts'
import type { Editor } from './editor.ts'

/** Tells a user who has changed the partner to delete the lines that settle another partner's debts. */
export function tellLinesOfOtherPartners({ fa, myCol: record }: Editor) {
  const field = partnerField(columnsOf(fa), fa.quote?.tb_options?.columns)
  if (!field || !record[field]) return
  const places = linesOf(record).flatMap(({ productId: item }, at) =>
    isRecord(item) && foreignTo(record[field], item, field) ? at + 1 : [],
  )
  if (places.length) toast(`明细第${places.join('、')}项不是${record[idsOf(fa)[0]!]}的，删除后才能保存`)
}
