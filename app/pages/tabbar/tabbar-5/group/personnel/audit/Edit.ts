/*
 * Builds the form for requests under approval, with no fields listed to lock once stored.
 */
import { editPage } from '#app/templates/editPage.ts'
import data from './data.ts'

export default editPage(data, { addSuffix: '申请', otherSuffix: '详情', lockedOnceStored: [] })
