/*
 * Hands the agreement text and a 26pt title to the template.
 */
import { legalPage } from '#app/templates/legalPage.ts'
import text from './agreement.text.ts'

export default legalPage({ text, title: { text: '用 户 服 务 协 议', size: '26pt' } })
