/** Reads the settings, opens the database, starts the server. */
import { fileURLToPath } from 'node:url'
import { serveApp } from './app-files.ts'
import { requireWritableFolder } from './data-folder.ts'
import { refuseTakenPort } from './port.ts'
import { createServer } from './server.ts'
import { hasKnownPassword, readSettings, warnings, type Settings } from './settings.ts'
import { openBooks } from './start/books.ts'
import { prepare } from './start/index.ts'

/** Milliseconds that a server gets to finish its work after it was told to stop. */
const PATIENCE = 25_000

async function start() {
  const settings = readSettings()
  await refuseTakenPort(settings)
  requireWritableFolder(settings)
  const db = await openBooks(settings)
  await prepare(db, settings)
  const server = await createServer(db, settings)
  const builtApp = fileURLToPath(new URL('../app', import.meta.url))
  await serveApp(server, builtApp, settings)
  const address = await server.listen({ port: settings.port, host: settings.host })
  let ending = false
  const end = async () => {
    if (ending) return
    ending = true
    // a database that can't be reached would keep the process alive for ever
    setTimeout(() => process.exit(1), PATIENCE).unref()
    await server.close()
    await db.close()
  }
  process.on('SIGTERM', end).on('SIGINT', end)
  // Windows sends this signal when the user closes the console window; on other systems it ends the server at once
  if (process.platform === 'win32') process.on('SIGHUP', end)
  greet(address, settings)
}

function greet(address: string, settings: Settings) {
  const { production, smsUrl, administrator, demo } = settings
  console.info(`\n  Open ${address}\n`)
  for (const warning of warnings(settings)) console.warn(`  ${warning}`)
  if (production) return
  console.info(`  To look around:  ${demo.username}, password ${demo.password} (or the button 体验号登录)`)
  const password = hasKnownPassword(administrator) ? administrator.password : 'as in ADMIN_PASSWORD'
  console.info(`  Administrator:   ${administrator.username}, password ${password}`)
  if (!smsUrl) console.info('  New accounts:    the codes that phones ask for are shown here')
  console.info()
}

start().catch((error) => {
  console.error(error instanceof Error ? error.message : error)
  process.exit(1)
})
