/** What the record editor keeps, and how its files see it. */
import { markRaw } from 'vue'
import type { Doc, Filter } from '#model/request.ts'
import type { CheckCall } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import type { Late } from '#app/common/record/setSave.ts'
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
  /** The key of a new record or the id of a stored one: its draft is known by it. */
  formKey: '',
  /** The user who fills it in: by the time that it closes another one may have signed in. */
  writer: '',
  /** Fields of a new record that hold the user's work from the start: he has picked it elsewhere. */
  begunWith: [] as string[],

  /** From the tap on the record is being saved; where its user has "left", he no longer waits for it, nor can he type. */
  phase: 'typing' as 'typing' | 'saving' | 'left',
  /** The question what became of the last save, until it is answered: it is asked once, however many want to know. */
  asking: undefined as Promise<Late | undefined> | undefined,
  /** The last save asked for all checks, and for paper after them. */
  isChecked: false,
  matchObj: '' as Filter | '',

  /** Numbers that the form has made, by field, and what each of them is made of. */
  generated: {} as Doc,
  sources: {} as Doc,
  /** The lines of a new record that the form has made. */
  made: undefined as Made | undefined,
  /** The sale price that the form has made of the purchase price, and a user's own that it has replaced unsaid. */
  price: {} as { made?: unknown; replaced?: unknown },

  /** Checks that could not be made, or whose error still stands. */
  doubts: new Set<CheckCall>(),
  /** What failed checks say, until the user has read it. */
  errors: [] as string[],
  /** Fields that a check has emptied, until their user has been led back to them. */
  emptied: markRaw(new Set<string>()),
  /** How many values were refused. */
  refused: 0,
  /** So many uploads are under way. */
  arriving: 0,
  pending: markRaw(new Pending(life)),
  /** Keeps the keyboard open that was about to close. */
  keepKeyboard: () => {},

  /** The record is there. */
  ready: false,
  show: true,
  /** Stands in place of the form. */
  noData: '',
  /** The record could not be asked for; it may be there. */
  failed: false,
  /** Leads to what is missing where there is no record. */
  wayOn: undefined as (() => void) | undefined,
})

export type Editor = ReturnType<typeof start> & {
  fa: PageData
  /** Nothing can be changed. */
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
  /** Opens the page anew. */
  again: () => unknown
  tellPage: (...event: MainEvent) => void
}

interface Fields {
  /** Takes over what the user is still typing. */
  finish: () => unknown
  /** Shows a field that is hidden in a folded part. */
  reveal: (id: string) => unknown
}
