import type { Component } from 'vue'
import type { Doc } from '#model/request.ts'
import type { TableData } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import type { LineMaking } from '#app/components/edit-master/made.ts'
import EditPage from './EditPage.vue'
import type { MainEvent } from '#app/common/data/event.ts'

export interface EditSettings {
  /** Ends of the title: if not set, "新增" for a new record, "详情" for a stored one, nothing for others. */
  addSuffix?: string
  savedSuffix?: string
  otherSuffix?: string
  /** Columns that the user cannot change any more: if not set, "supplier" and "type". */
  lockedOnceStored?: string[]
  /** "checked": the whole record is checked before it is stored, and posted if it has lines. */
  save?: 'checked'
  waitsForCompany?: boolean
  /** Its method `ask` gets the record as typed and as loaded, asks the user, and resolves whether to save. */
  question?: Component
  /** What a new record holds, beside the defaults of its columns. */
  newRecord?: () => Doc
  start?: (fa: PageData, opid: string) => void
  calculate?: (event: MainEvent | undefined, fa: PageData) => unknown
  /** Makes the lines of a new record from others: attendance from punches, for example. */
  makeLines?: LineMaking
  /** For a column that takes over more than the name of the record that the user has picked. */
  selected?: (event: MainEvent, fa: PageData) => void
}

export const editPage = (table: TableData, settings: EditSettings = {}) =>
  ({ ...EditPage, table, settings }) as typeof EditPage
