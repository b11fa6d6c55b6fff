/*
 * Builds the menu page of the attendance sheets from their table description.
 */
import { menuPage } from '#app/templates/menuPage.ts'
import data from './data.ts'

export default menuPage(data)
