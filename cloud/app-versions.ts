/** Keeps the files of earlier builds. A phone that opened the app before an update still asks for these files. */
import { randomBytes } from 'node:crypto'
import { copyFileSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { DAY } from '#model/clock.ts'
import { logError } from './log.ts'

const MONTH = 30 * DAY

/** Copies the files of this build into the data folder, beside those of the last month, and returns their folder. */
export function keepVersions(built: string, dataDir: string): string {
  const sharedFolder = join(dataDir, 'app')
  const names = readdirSync(built)
  // after a power cut a file may be there, but empty
  const size = (folder: string, name: string) => statSync(join(folder, name), { throwIfNoEntry: false })?.size
  try {
    mkdirSync(sharedFolder, { recursive: true })
    for (const name of names)
      if (size(sharedFolder, name) !== size(built, name)) copyWhole(join(built, name), join(sharedFolder, name))
  } catch (error) {
    // on a full disk the server starts all the same, and phones get only the files of this build
    logError('copying the app', error)
    return built
  }
  // marks the files of this build as still in use, and deletes files that no server has marked for a month
  const tidy = () => {
    try {
      const now = Date.now()
      for (const name of names) utimesSync(join(sharedFolder, name), now / 1000, now / 1000)
      deleteUnused(sharedFolder, now - MONTH)
    } catch (error) {
      logError('files of earlier builds', error)
    }
  }
  tidy()
  setInterval(tidy, DAY).unref()
  return sharedFolder
}

/** The copy gets the file's name only when it is complete. Otherwise a phone could load half of the file. */
function copyWhole(from: string, to: string) {
  const fresh = `${to}.${randomBytes(4).toString('hex')}`
  copyFileSync(from, fresh)
  renameSync(fresh, to)
}

function deleteUnused(folder: string, before: number) {
  for (const name of readdirSync(folder)) {
    // another server may have deleted it already
    const file = statSync(join(folder, name), { throwIfNoEntry: false })
    if (file && file.mtimeMs < before) rmSync(join(folder, name), { force: true })
  }
}
