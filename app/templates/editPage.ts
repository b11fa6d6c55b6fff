import type { Component } from 'vue'
import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { LineMaking } from '#app/components/edit-master/line-making.ts'
import EditPage from './EditPage.vue'
import type { MainEvent } from '#app/common/data/event.ts'

export interface EditSettings {
  /** The title of a new record ends with this word. The default is "新增". */
  addSuffix?: string
  /** The title of a stored record ends with this word. The default is "详情". */
  savedSuffix?: string
  /** The title ends with this word if the form's address has none of the options `id`, `_id` and `shareId`. */
  otherSuffix?: string
  /** Once a record is stored, the user cannot change these columns. The default is "supplier" and "type". */
  lockedOnceStored?: string[]
  /** "checked": a save runs all checks of the record, and then offers to print it if it has lines. */
  save?: 'checked'
  waitsForCompany?: boolean
  /** This component can stop a save: `ask` gets the record as typed and as loaded, and returns whether to save it. */
  question?: Component
  newRecord?: () => Doc
  start?: (fa: PageData, opid: string) => void
  /** Fills other fields after the user has changed one. After its checks, the form calls this without an event. */
  calculate?: (event: MainEvent | undefined, fa: PageData) => unknown
  /** Makes the lines of a new record: those of an attendance sheet from the workers' punches, for example. */
  makeLines?: LineMaking
  /** Copies what the form needs from a record that the user has picked for a column with `returnObj`. */
  afterPick?: (event: MainEvent, fa: PageData) => void
}

export const editPage = (table: TableData, settings: EditSettings = {}) =>
  ({ ...EditPage, table, settings }) as typeof EditPage
