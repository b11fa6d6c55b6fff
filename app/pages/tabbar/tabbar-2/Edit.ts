import { editPage } from '#app/templates/editPage.ts'
import { tellBound } from '../tabbar-5/person-form.calc.ts'
import data from './data.ts'

/** The user's notes about a friend. The friend does not see them. */
export default editPage(data, {
  afterPick: ([, , , account]) => tellBound(account),
})
