/** npm runs this before other scripts, to prepare what they need. Imports no package: at first none is installed. */
import { execSync } from 'node:child_process'
import { existsSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { areForSystem, fingerprint, isNewEnough, findProgram } from './system.js'

// an older Node.js would install half of the packages, and fail while it builds
if (!isNewEnough(process.versions.node)) {
  console.error(`This needs Node.js 20.19, or 22.12 and later. Here is ${process.versions.node}.`)
  process.exit(1)
}

const wanted = process.argv.slice(2)
// uses a shell: otherwise Windows does not find npm
const run = (command, env) => execSync(command, { stdio: 'inherit', env: { ...process.env, ...env } })
const textOf = (file) => (existsSync(file) ? readFileSync(file, 'utf8') : '')

function packages(folder = '.') {
  const mark = join(folder, 'node_modules/.installed')
  const lock = readFileSync(join(folder, 'package-lock.json'), 'utf8')
  // After an interrupted installation npm's list may be cut off, and `JSON.parse` would fail. But then the mark is
  // missing, and the list is not read.
  const installed = () => JSON.parse(textOf(join(folder, 'node_modules/.package-lock.json')) || '{}').packages ?? {}
  if (textOf(mark) === lock && areForSystem(installed())) return
  console.log('Installing packages …')
  run(`npm ci --prefix ${folder} --include=dev --no-audit --no-fund --loglevel=error`)
  writeFileSync(mark, lock)
}

/** Replaces the old build only when the new one is complete: a server may be running from the old one. */
function build() {
  const sources = ['app', 'cloud', 'model', 'scripts', 'index.html', 'vite.config.ts', 'package-lock.json']
  const currentSources = fingerprint(sources)
  if (textOf('dist/.built') === currentSources) return
  console.log('Building the app …')
  rmSync('dist.new', { recursive: true, force: true })
  run('npx vite build --app --logLevel warn', { BUILD_FOLDER: 'dist.new' })
  writeFileSync('dist.new/.built', currentSources)
  rmSync('dist.old', { recursive: true, force: true })
  if (existsSync('dist')) renameSync('dist', 'dist.old')
  renameSync('dist.new', 'dist')
  rmSync('dist.old', { recursive: true, force: true })
}

function browser() {
  if (process.env.BROWSER || ['chromium', 'google-chrome'].some((name) => findProgram(name))) return
  if (process.getuid?.() !== 0 || !findProgram('apt-get')) {
    console.error('The browser tests need Chromium: install it, or name one in BROWSER.')
    process.exit(1)
  }
  console.log('Installing Chromium and a Chinese font …')
  run('apt-get update -qq')
  run('apt-get install -y -qq --no-install-recommends chromium fonts-wqy-microhei')
}

const steps = { packages: () => packages(), build, browser, phone: () => packages('phone') }
for (const step of wanted) steps[step]()
