import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import type { Pending } from '#app/kit/pending.ts'
import type { WaitingForm } from './page-answer.ts'

/** The parts of `type-master.vue` that its operations use. For a cell of a sheet, `value-bar.vue` imitates a form. */
export interface Form extends WaitingForm {
  fa: PageData
  myCol: Doc
  disabled: boolean
  /** The values that each combo box offers, by column. */
  candidates: Record<string, unknown[]>
  /** The state of a combo box's choices: "loading", "failed", "more" (the server has further ones) or "noMore". */
  isLoad: string
  pending: Pending
  $href: (url: string, kind?: number) => unknown
  leadToField: (id: string) => boolean
  reportNow: (...event: MainEvent) => void
}

/** The operations that fields ask the form to run. `ind` is the place of the column in its table. */
export type Operations = Record<string, (form: Form, ind: number, ...given: any[]) => unknown>

export const columnAt = ({ fa }: Form, ind: number): Column => fa.tb_options!.columns[ind]!
