/*
 * Makes the form for app versions, where `newVersion` supplies a new record.
 */
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'
import { newVersion } from './new-version.calc.ts'

export default editPage(data, {
  save: 'checked',
  newRecord: newVersion,
})
