import { existsSync, mkdirSync, mkdtempSync, rmdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { monthFolder } from './files/store-file.ts'
import type { Settings } from './settings.ts'

/** The server does not start without the right to write in its data folder, because users could not upload files. */
export function requireWritableFolder({ dataDir }: Pick<Settings, 'dataDir'>) {
  const dataFolder = resolve(dataDir)
  let folder = dataFolder
  try {
    mkdirSync(dataFolder, { recursive: true })
    for (const name of ['', 'app', 'files', `files/${monthFolder()}`]) {
      folder = join(dataFolder, name)
      if (existsSync(folder)) rmdirSync(mkdtempSync(join(folder, 'trial-')))
    }
  } catch (error) {
    // on a full disk the server starts all the same: people can still read and delete
    if (!['EACCES', 'EPERM', 'EROFS'].includes((error as NodeJS.ErrnoException).code!)) return
    throw new Error(
      `The server may not write in ${folder}. Make that folder if it is missing, and give all of ${dataFolder}, which ` +
        'DATA_DIR names, to the user who runs the server (chown -R).',
    )
  }
}
