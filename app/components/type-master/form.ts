import type { Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import type { Pending } from '#app/kit/pending.ts'
import type { Asking } from './page-answer.ts'

/** The form, as the files beside it work on it. */
export interface Form extends Asking {
  fa: PageData
  /** The record in edit, changed in place. */
  myCol: Doc
  disabled: boolean
  /** What combo boxes offer, by column. */
  candidates: Record<string, unknown[]>
  /** Whether the last look-up has more to give. */
  isLoad: string
  /** What a save waits for. */
  pending: Pending
  $href: (url: string, kind?: number) => unknown
  /** Brings the user to a field that lacks something. */
  lead: (id: string) => boolean
  /** Tells the host at once. */
  report: (...event: MainEvent) => void
}

/** What a control has asked for, with the place of its column. */
export type Operations = Record<string, (form: Form, ind: number, ...given: any[]) => unknown>

export const columnAt = ({ fa }: Form, ind: number): Column => fa.tb_options!.columns[ind]!
