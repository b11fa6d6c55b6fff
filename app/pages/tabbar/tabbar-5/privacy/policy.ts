import { legalPage } from '#app/templates/legalPage.ts'
import text from './policy.text.ts'

/** No page leads here, nor to `protocol.ts`: links open `policyText.ts` and `protocolText.ts`. */
export default legalPage({ text, size: '9pt', title: { text: '隐 私 政 策', size: '12pt' } })
