/** The state of the record editor, and its type for the files beside it. */
import { markRaw } from 'vue'
import type { Doc, Filter } from '#model/request.ts'
import type { CheckCall } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import type { LateAnswer } from '#app/common/record/setSave.ts'
import type { Life } from '#app/kit/life.ts'
import type { PageHandle } from '#app/kit/PageHost.vue'
import { Pending } from '#app/kit/pending.ts'
import type { LineMaking, Made } from './made.ts'

export const start = (life: Life) => ({
  /** The record on the form. */
  myCol: {} as Doc,
  /** The record as it was loaded or last saved; empty for a new one. */
  loaded: {} as Doc,
  /** The record as it was before the user touched it, or as he last saved it. */
  untouched: {} as Doc,
  /** The key of a new record or the id of a stored one, under which its draft lies. */
  formKey: '',
  /** The user who fills in the form. When it closes, another one may have signed in. */
  writer: '',
  /** Fields of a new record that the user has filled on the page before: leaving the form would lose them. */
  begunWith: [] as string[],

  /** "left": the record is still being saved, and the user no longer waits for it. He cannot type then either. */
  phase: 'typing' as 'typing' | 'saving' | 'left',
  /** The request by which the form learns what became of its last save, while it is under way. */
  asking: undefined as Promise<LateAnswer | undefined> | undefined,
  /** The last save ran all checks. If the record has lines, the user is then offered a printer. */
  isChecked: false,
  /** The filter by which the server finds the record on the form. */
  matchObj: '' as Filter | '',

  /** Numbers that the form has made, by field, and what each of them is made of. */
  generated: {} as Doc,
  sources: {} as Doc,
  /** The lines of a new record that the form has made. */
  made: undefined as Made | undefined,
  /** The sale price that the form has made of the purchase price, and the user's own one that it has replaced. */
  price: {} as { made?: unknown; replaced?: unknown },

  /** Checks that the server has not answered, or that could not fill their field: a save repeats them. */
  failedChecks: new Set<CheckCall>(),
  /** Errors that the user has not read yet. */
  errors: [] as string[],
  /** Fields that a check has emptied, until the user has been told. */
  emptied: markRaw(new Set<string>()),
  /** How often the form has refused a value. A save stops when this rises. */
  refused: 0,
  /** How many uploads are under way. */
  arriving: 0,
  pending: markRaw(new Pending(life)),
  /** Stops the timer that closes the keyboard. */
  keepKeyboard: () => {},

  ready: false,
  show: true,
  /** Why there is no record: shown in place of the form. */
  noData: '',
  /** The server did not answer: the record may exist. */
  failed: false,
  /** Opens the page where the user can add what is missing. */
  wayOn: undefined as (() => void) | undefined,
})

export type Editor = ReturnType<typeof start> & {
  fa: PageData
  locked: boolean
  makeLines?: LineMaking
  calculateData?: (event?: MainEvent, fa?: PageData) => unknown
  $life: Life
  $page: PageHandle
  /** The form's fields, while they are shown. */
  form: () => Fields | undefined
  /** The id of the field in which the user is. */
  inHand: () => string
  /** Brings the user to a field. */
  lead: (id: string) => boolean
  again: () => unknown
  tellPage: (...event: MainEvent) => void
}

interface Fields {
  /** Takes over the value of the field in which the user still types. */
  finish: () => unknown
  /** Unfolds the part of the form in which a field is. */
  reveal: (id: string) => unknown
}
