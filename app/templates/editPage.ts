import type { Component } from 'vue'
import type { TableData } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { LineMaking } from '#app/components/edit-master/made.ts'
import EditPage from './EditPage.vue'
import type { MainEvent } from '#app/common/data/event.ts'

export interface EditSettings {
  /** Follow the table's name in the title: of a new record ("新增"), of a stored one ("详情"), in other modes (none). */
  addSuffix?: string
  savedSuffix?: string
  otherSuffix?: string
  /** Columns that cannot be changed once a record is stored; "supplier" and "type" without a list. */
  locked?: string[]
  /** "checked": the editor checks the whole record first, and posts records with lines. Otherwise it is stored at once. */
  save?: 'checked'
  waitsForCompany?: boolean
  /** Asks the user for something more before a record is stored: `ask` gets it, and as it was, and says whether it may be. */
  question?: Component
  /** What else the page sets in its data before the record loads; `opid` names its mode. */
  start?: (fa: PageData, opid: string) => void
  /** The entity's own arithmetic after a field has changed. */
  calculate?: (event: MainEvent | undefined, fa: PageData) => unknown
  /** How a new record gets lines that follow from other records (attendance, pay). */
  makeLines?: LineMaking
  /** A record was picked for a column that hands back all of it. */
  selected?: (event: MainEvent, fa: PageData) => void
}

/** An editor page over a table. */
export const editPage = (table: TableData, settings: EditSettings = {}) =>
  ({ ...EditPage, table, settings }) as typeof EditPage
