import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import type { Pending } from '#app/kit/pending.ts'
import type { Asking } from './page-answer.ts'

/** What the operations of lookups.ts, pickers.ts and line-operations.ts use of the form, which is type-master.vue. */
export interface Form extends Asking {
  fa: PageData
  /** The record in edit, changed in place. */
  myCol: Doc
  disabled: boolean
  /** What combo boxes offer, by column. */
  candidates: Record<string, unknown[]>
  /** Whether the server has more candidates for the combo box in which the user types. */
  isLoad: string
  /** Work that a save waits for. */
  pending: Pending
  $href: (url: string, kind?: number) => unknown
  /** Shows the user a field that he has to fill in. */
  lead: (id: string) => boolean
  /** Tells the page around the form at once. */
  report: (...event: MainEvent) => void
}

/** What a control asks the form to do, with the place of its column. */
export type Operations = Record<string, (form: Form, ind: number, ...given: any[]) => unknown>

export const columnAt = ({ fa }: Form, ind: number): Column => fa.tb_options!.columns[ind]!
