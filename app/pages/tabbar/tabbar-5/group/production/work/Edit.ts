/*
 * Builds the form for a piece-work record from its table description.
 */
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

export default editPage(data, { save: 'checked', otherSuffix: '新增' })
