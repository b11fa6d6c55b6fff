import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

export default editPage(data, {
  addSuffix: '补登',
  savedSuffix: '修改',
  // stored positions name their shifts by this text, so the user cannot change it
  lockedOnceStored: ['name'],
})
