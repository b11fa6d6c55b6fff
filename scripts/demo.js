/** Fills the trial company of a running server with the books of a small workshop: npm run demo */
import { runnerImport } from 'vite'

await runnerImport('./scripts/demo/main.ts', { logLevel: 'error' }).catch((error) => {
  console.error(error.message)
  process.exitCode = 1
})
