/** Runs the named benchmarks, or all of them: node scripts/bench.js store */
import { spawnSync } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { runnerImport } from 'vite'

// with-postgres.sh needs a shell, which Windows lacks
if (!process.env.DATABASE_URL && process.platform !== 'win32') {
  const command = [process.execPath, ...process.argv.slice(1)]
  process.exit(spawnSync('scripts/with-postgres.sh', command, { stdio: 'inherit' }).status ?? 1)
}

// measures the app as users get it: without this line runnerImport would set "development"
process.env.NODE_ENV = 'production'
const { pageFiles } = (await runnerImport('./scripts/page-files.ts')).module
const everything = readdirSync('scripts/bench').map((file) => file.replace(/\.ts$/, ''))
const wanted = process.argv.slice(2)
for (const name of wanted.length ? wanted : everything) {
  await runnerImport(`./scripts/bench/${name}.ts`, { logLevel: 'error', plugins: [pageFiles()] })
}
