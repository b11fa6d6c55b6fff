/**
 * Whoever has opened the app before an update goes on with files of the last build, and while servers are updated one
 * after the other, one may give the page and another its files. So each build leaves them in the data folder, which all
 * share: their names carry a fingerprint.
 */
import { randomBytes } from 'node:crypto'
import { copyFileSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { DAY } from '#model/clock.ts'
import { logError } from './log.ts'

const MONTH = 30 * DAY

/** Returns where the files of all builds of the last month are. */
export function keepVersions(built: string, dataDir: string): string {
  const kept = join(dataDir, 'app')
  mkdirSync(kept, { recursive: true })
  const own = readdirSync(built)
  // after a power cut a file may be there without what it held
  const size = (folder: string, name: string) => statSync(join(folder, name), { throwIfNoEntry: false })?.size
  for (const name of own) if (size(kept, name) !== size(built, name)) add(join(built, name), join(kept, name))
  const tidy = () => {
    const now = Date.now()
    for (const name of own) utimesSync(join(kept, name), now / 1000, now / 1000)
    forget(kept, now - MONTH)
  }
  tidy()
  // one build may run for months, and goes on when the folder can't be tidied today
  const daily = () => {
    try {
      tidy()
    } catch (error) {
      logError('files of earlier builds', error)
    }
  }
  setInterval(daily, DAY).unref()
  return kept
}

/** Whoever asks meanwhile gets all of it or nothing. */
function add(from: string, to: string) {
  const fresh = `${to}.${randomBytes(4).toString('hex')}`
  copyFileSync(from, fresh)
  renameSync(fresh, to)
}

function forget(folder: string, before: number) {
  for (const name of readdirSync(folder)) {
    // another process may be quicker
    const { mtimeMs = before } = statSync(join(folder, name), { throwIfNoEntry: false }) ?? {}
    if (mtimeMs < before) rmSync(join(folder, name), { force: true })
  }
}
