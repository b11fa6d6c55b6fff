/*
 * Builds the form for wage schemes from their table description and names no fields to lock once
 * stored.
 */
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

export default editPage(data, { lockedOnceStored: [] })
