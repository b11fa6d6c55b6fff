/** Makes the Android and iOS projects of the app: npm run phone */
import { runnerImport } from 'vite'

await runnerImport('./scripts/phone/main.ts', { logLevel: 'error' }).catch((error) => {
  console.error(error.message)
  process.exitCode = 1
})
