import { legalPage } from '#app/templates/legalPage.ts'
import text from './policy.text.ts'

/** The Android app's first question leads here and to `protocol.ts`, pages to `policyText.ts` and `protocolText.ts`. */
export default legalPage({ text, size: '9pt', title: { text: '隐 私 政 策', size: '12pt' } })
