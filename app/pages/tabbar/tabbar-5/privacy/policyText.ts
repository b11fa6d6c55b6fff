/*
 * Builds the policy page from the shared text at 9pt, passing no title.
 */
import { legalPage } from '#app/templates/legalPage.ts'
import text from './policy.text.ts'

export default legalPage({ text, size: '9pt' })
