/**
 * Gets everything ready that the start or the tests need, and says what it does: packages, the build, and for the
 * tests a browser. What is ready already costs nothing. Runs before any package is installed, so it needs none.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const wanted = process.argv.slice(2)
const run = (command, ...args) => execFileSync(command, args, { stdio: 'inherit' })

function packages(folder = '.') {
  const mark = join(folder, 'node_modules/.installed')
  const lock = readFileSync(join(folder, 'package-lock.json'), 'utf8')
  if (existsSync(mark) && readFileSync(mark, 'utf8') === lock) return
  console.log('Installing packages …')
  run('npm', 'ci', '--prefix', folder, '--include=dev', '--no-audit', '--no-fund', '--loglevel=error')
  writeFileSync(mark, lock)
}

/** The last change of anything that the build is made from. */
function newest(path) {
  const entry = statSync(path)
  if (!entry.isDirectory()) return entry.mtimeMs
  return Math.max(entry.mtimeMs, ...readdirSync(path).map((name) => newest(join(path, name))))
}

function build() {
  const mark = 'dist/.built'
  const sources = ['app', 'cloud', 'model', 'scripts', 'index.html', 'vite.config.ts', 'package-lock.json']
  if (existsSync(mark) && statSync(mark).mtimeMs > Math.max(...sources.map(newest))) return
  console.log('Building the app …')
  run('npx', 'vite', 'build', '--app', '--logLevel', 'warn')
  writeFileSync(mark, '')
}

const onPath = (name) => spawnSync('sh', ['-c', `command -v ${name}`]).status === 0

function browser() {
  if (process.env.BROWSER || ['chromium', 'google-chrome'].some(onPath)) return
  if (process.getuid?.() !== 0 || !onPath('apt-get')) {
    console.error('The browser tests need Chromium: install it, or name one in BROWSER.')
    process.exit(1)
  }
  console.log('Installing Chromium and a Chinese font …')
  run('apt-get', 'update', '-qq')
  run('apt-get', 'install', '-y', '-qq', '--no-install-recommends', 'chromium', 'fonts-wqy-microhei')
}

const steps = { packages: () => packages(), build, browser, phone: () => packages('phone') }
for (const step of wanted) steps[step]()
