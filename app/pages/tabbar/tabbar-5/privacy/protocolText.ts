/*
 * Builds a page from the agreement text alone, without a title.
 */
import { legalPage } from '#app/templates/legalPage.ts'
import text from './agreement.text.ts'

export default legalPage({ text })
