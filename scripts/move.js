/** Moves a server's records, but not its files, from its folder to a PostgreSQL server: DATABASE_URL=… npm run move */
import { runnerImport } from 'vite'

await runnerImport('./scripts/move/main.ts', { logLevel: 'error' }).catch((error) => {
  console.error(error.message)
  process.exitCode = 1
})
