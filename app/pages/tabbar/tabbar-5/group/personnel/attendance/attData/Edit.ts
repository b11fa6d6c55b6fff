/*
 * Builds the form for a single punch, and lists its worker and machine as locked once stored.
 */
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

export default editPage(data, {
  addSuffix: '补登',
  savedSuffix: '修改',
  lockedOnceStored: ['jobNum', 'name', 'machineName', 'machineNum'],
})
