import { legalPage } from '#app/templates/legalPage.ts'
import text from './policy.text.ts'

/**
 * The Android app links to this page when it asks the user to accept the policy. The pages `login` and `privacy` link
 * to `policyText.ts`, which shows the same text.
 */
export default legalPage({ text, size: '9pt', title: { text: '隐 私 政 策', size: '12pt' } })
