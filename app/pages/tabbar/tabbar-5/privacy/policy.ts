import { legalPage } from '#app/templates/legalPage.ts'
import text from './policy.text.ts'

/** When the Android app first starts, it asks the user to accept this text. Other pages lead to `policyText.ts`. */
export default legalPage({ text, size: '9pt', title: { text: '隐 私 政 策', size: '12pt' } })
