/** The state of a record's form (edit-master.vue) while it is open. */
import { markRaw } from 'vue'
import type { Doc, Filter } from '#model/request.ts'
import type { CheckCall } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import type { LateAnswer } from '#app/common/record/setSave.ts'
import type { Life } from '#app/kit/life.ts'
import type { PageHandle } from '#app/kit/PageHost.vue'
import { Pending } from '#app/kit/pending.ts'
import type { LineMaking, Made } from './line-making.ts'

export const editorState = (life: Life) => ({
  /** The record on the form. */
  myCol: {} as Doc,
  /** The record as it was loaded or last saved; empty for a new one. */
  loaded: {} as Doc,
  /** The form's content before the user's unsaved changes. Unlike `loaded`, it has a new record's defaults. */
  untouched: {} as Doc,
  /** The key of this form's draft. A form that restores a draft takes over its key. */
  formKey: '',
  /** The user who fills in the form. The draft is his, even if another user signs in before the form closes. */
  writer: '',
  /** The user has filled these fields of a new record on the previous page. If he leaves the form, he loses them. */
  filledBefore: [] as string[],

  /** "left": the save still runs, and the user has tapped away the waiting sign. He can't type until the save ends. */
  phase: 'typing' as 'typing' | 'saving' | 'left',
  askingForLastSave: undefined as Promise<LateAnswer | undefined> | undefined,
  /** After the save the user is offered a printer, if the record has lines. */
  offersPrinter: false,
  /** The filter by which the server finds the record on the form. No page reads it yet. */
  matchObj: '' as Filter | '',

  /** Numbers that the form has made, by field, and what each of them is made of. */
  generated: {} as Doc,
  sources: {} as Doc,
  made: undefined as Made | undefined,
  salePrice: {} as { reckoned?: unknown; replacedOwn?: unknown },

  checksToRepeat: new Set<CheckCall>(),
  unreadErrors: [] as string[],
  emptiedByChecks: markRaw(new Set<string>()),
  /** Rises with each refused value, unanswered check or failed upload. A save that is being prepared then stops. */
  refusals: 0,
  runningUploads: 0,
  pending: markRaw(new Pending(life)),
  keepKeyboard: () => {},

  ready: false,
  /** False if there is no record: the user then reads `noData`, which says why. */
  show: true,
  noData: '',
  noAnswer: false,
  addOwnStaffRecord: undefined as (() => void) | undefined,
})

export type Editor = ReturnType<typeof editorState> & {
  fa: PageData
  locked: boolean
  makeLines?: LineMaking
  calculateData?: (event?: MainEvent, fa?: PageData) => unknown
  $life: Life
  $page: PageHandle
  form: () => Fields | undefined
  focusedField: () => string
  leadToField: (id: string) => boolean
  reopenPage: () => unknown
  tellPage: (...event: MainEvent) => void
}

interface Fields {
  /** Takes over the value of the field in which the user still types. */
  finish: () => unknown
  scrollToField: (id: string) => unknown
}
