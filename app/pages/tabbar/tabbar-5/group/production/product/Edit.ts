/*
 * Builds the article form from the goods table described beside it.
 */
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

export default editPage(data, { otherSuffix: '详情' })
