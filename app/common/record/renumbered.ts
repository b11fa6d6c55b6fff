import { numberingOf } from '#model/numbers.ts'
import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { modal } from '#app/kit/dialogs.ts'

/** Says which numbers others were given meanwhile: the user may have written them down or told them to somebody. */
export async function tellNumbers(columns: Column[], sent: Doc, stored: Doc) {
  const renumbered = columns.filter((column) => numberingOf(column) && sent[column.id] && column.id in stored)
  const changes = renumbered.map(({ id, title }) => `${title} ${sent[id]} 已被使用，改为 ${stored[id]}`)
  if (changes.length) await modal({ title: '提示', content: changes.join('\n'), showCancel: false })
}
