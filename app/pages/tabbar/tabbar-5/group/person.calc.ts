/** Staff and contacts are entered alike: typed, with samples to show what belongs where, or bound to an app account. */
import type { Doc } from '#model/request.ts'
import { modal } from '#app/kit/dialogs.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { MainEvent } from '#app/templates/entityPage.ts'

/**
 * After a change of the first column, the name: gives a new record the samples made from it. They replace what stands
 * in their fields, so the same name brings them only once.
 */
export function fillSamples(event: MainEvent | undefined, fa: PageData, samplesOf: (name: string) => Doc) {
  const [column, , record] = event ?? []
  const name = record?.[fa.tb_options!.columns[0]!.id]
  if (column !== 0 || !name || record._id || fa.sampled === name) return
  Object.assign(record, samplesOf(name))
  fa.sampled = name
}

const COPIED = ['city', 'sex', 'nickname', 'name', 'birthday', 'telphone', 'address']

/** An account was picked; the editor has stored its id, and what it says about the person comes along. */
export function bindAccount(page: any, [, , record, account]: MainEvent) {
  for (const field of COPIED) if (account[field]) record[field] = account[field]
  const { nickname } = account
  if (nickname) page.$life.later(1000, () => void modal({ content: `已绑定 ${nickname}`, showCancel: false }))
}
