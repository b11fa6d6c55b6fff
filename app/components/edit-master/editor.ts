import type { Doc, Filter } from '#model/request.ts'
import type { CheckCall } from '#model/table.ts'
import type { Life } from '#app/kit/life.ts'
import type { PageHandle } from '#app/kit/PageHost.vue'
import type { PageData } from '#app/common/data/com.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import type { LineMaking, Made } from './made.ts'
import type { Pending } from '#app/kit/pending.ts'
import type { How } from './storing.ts'

/** The record editor, as the files beside it work on it. */
export interface Editor {
  /** The page's data. */
  fa: PageData
  /** The record on the form. */
  myCol: Doc
  /** The record as it was loaded or last saved; empty for a new one. */
  loaded: Doc
  /** The record as it was before the user touched it, or as he last saved it. */
  untouched: Doc
  /** The key of a new record or the id of a stored one: its draft is known by it. */
  formKey: string
  /** Who fills it in: by the time that it closes somebody else may have signed in. */
  writer: string
  /** Fields of a new record that hold the user's work from the start: he has picked it elsewhere. */
  begunWith: string[]
  /** Numbers that the form has made, by field. */
  generated: Doc
  /** What each of them is made of. */
  sources: Doc
  /** Checks that could not be made, or whose error still stands. */
  doubts: Set<CheckCall>
  /** What failed checks say, until the user has read it. */
  errors: string[]
  /** Fields that a check has emptied, until their user has been led back to them. */
  emptied: Set<string>
  /** So many uploads are under way. */
  arriving: number
  /** How many values were refused. */
  refused: number
  /** The record is there. */
  ready: boolean
  /** From the tap on. */
  saving: boolean
  /** The question what became of the last save, until somebody has answered it. */
  asking?: Promise<How | undefined>
  /** The user no longer waits. What he changed before its end would be taken for saved. */
  left: boolean
  /** The last save asked for all checks, and for paper after them. */
  isChecked: boolean
  /** Nothing can be changed. */
  locked: boolean
  show: boolean
  noData: string
  /** The record could not be asked for; it may be there. */
  failed: boolean
  /** Leads to what is missing where there is no record. */
  wayOn?: () => void
  matchObj: Filter | ''
  pending: Pending
  $life: Life
  $page: PageHandle
  /** The id of the field in which the user is. */
  inHand: () => string
  /** Brings the user to a field. */
  lead: (id: string) => boolean
  makeLines?: LineMaking
  /** The lines of a new record that the form has made. */
  made?: Made
  calculateData?: (event?: MainEvent, fa?: PageData) => unknown
  /** Opens the page anew. */
  again: () => unknown
  tellPage: (...event: MainEvent) => void
  /** What is on the form is safe, or given up. */
  settled: () => void
  /** Finishes what the user's last touch has set going, and may check all of it. True when no value was refused. */
  settle: (isChecked?: boolean) => Promise<boolean>
}
