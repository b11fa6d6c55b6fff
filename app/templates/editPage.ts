import type { Component } from 'vue'
import type { TableData } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { LineMaking } from '#app/components/edit-master/made.ts'
import EditPage from './EditPage.vue'
import type { MainEvent } from '#app/common/data/event.ts'

export interface EditSettings {
  /** Ends the title, after the table's name: of a new record ("新增"), a stored one ("详情"), in other modes (nothing). */
  addSuffix?: string
  savedSuffix?: string
  otherSuffix?: string
  /** Columns that stay as they are once a record is stored: "supplier" and "type", if none are given. */
  locked?: string[]
  /** "checked": the record is checked as a whole before it is stored, and posted if it has lines. */
  save?: 'checked'
  waitsForCompany?: boolean
  /** Asks the user something before a save. `ask` gets the record, also as it was, and resolves whether to save. */
  question?: Component
  /** Prepares the page before the record is loaded. `opid` names its mode. */
  start?: (fa: PageData, opid: string) => void
  /** The table's own arithmetic, after a field has changed. */
  calculate?: (event: MainEvent | undefined, fa: PageData) => unknown
  /** Makes the lines of a new record from other records (attendance, pay). */
  makeLines?: LineMaking
  /** The user has picked a record for a column that wants all of it. */
  selected?: (event: MainEvent, fa: PageData) => void
}

export const editPage = (table: TableData, settings: EditSettings = {}) =>
  ({ ...EditPage, table, settings }) as typeof EditPage
