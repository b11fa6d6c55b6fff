/** Finds programs, and tells `prepare.js` what to install or build. Imports no package: at first none is installed. */
import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'

export function findProgram(name, { PATH, Path, PATHEXT = '' } = process.env) {
  const endings = ['', ...PATHEXT.split(';')]
  const places = (PATH ?? Path ?? '').split(delimiter).filter(Boolean)
  return places.flatMap((folder) => endings.map((ending) => join(folder, name + ending))).find(existsSync)
}

/** Whether this version of Node.js can build and run the app. `engines` in package.json names the same versions. */
export function isNewEnough(version) {
  const [major, minor] = version.split('.').map(Number)
  return major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)
}

const thisSystem = () => ({ os: process.platform, cpu: process.arch, libc: libc() })

function libc() {
  if (process.platform !== 'linux') return
  process.report.excludeNetwork = true // looking up the names of other machines takes long
  return process.report.getReport().header.glibcVersionRuntime ? 'glibc' : 'musl'
}

/** Whether the installed packages fit this system: `node_modules` may have been copied from another machine. */
export const areForSystem = (installed, system = thisSystem()) =>
  Object.values(installed).every((one) =>
    Object.entries(system).every(([kind, name]) => !name || !one[kind] || isAmong(name, one[kind])),
  )

const isAmong = (name, wanted) =>
  wanted.some((one) => one.startsWith('!')) ? !wanted.includes(`!${name}`) : wanted.includes(name)

/** A hash of the contents of files. File times mislead: an older version may be unpacked over a newer one. */
export function fingerprint(paths) {
  const hash = createHash('sha256')
  const add = (path) => {
    if (statSync(path).isDirectory()) for (const name of readdirSync(path).sort()) add(join(path, name))
    else
      hash
        .update(`${path.replaceAll('\\', '/')}\0`)
        .update(readFileSync(path))
        .update('\0')
  }
  paths.forEach(add)
  return hash.digest('hex')
}
