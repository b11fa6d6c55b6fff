/**
 * Stands in for a company's PC with printers: what users print appears in the console.
 * To start it: node scripts/print-terminal.js 13000000001 vesko-admin
 */
import { runnerImport } from 'vite'

const { startTerminal } = (await runnerImport('./scripts/terminal/index.ts', { logLevel: 'error' })).module
const [username, password, name = 'PC-1'] = process.argv.slice(2)
const address = process.env.SERVER || 'http://127.0.0.1:8080'
const print = (text, printer) => console.log(`\n${printer}\n${text}`)
try {
  if (!password) throw new Error('Name the phone number and the password of the user who prints.')
  await startTerminal({ address, username, password, name, print })
  console.log(`${name} waits for something to print.`)
} catch (error) {
  console.error(error.message)
  process.exitCode = 1
}
