import { lstatSync, readdirSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** Whether it belongs to somebody else than to whom this process runs for. */
const isForeign = (path: string) => {
  const file = lstatSync(path, { throwIfNoEntry: false })
  return Boolean(file && process.getuid && file.uid !== process.getuid())
}

/** The folder or a file in it that does. */
export function findForeignFile(path: string): string | undefined {
  if (isForeign(path)) return path
  if (!lstatSync(path, { throwIfNoEntry: false })?.isDirectory()) return undefined
  for (const name of readdirSync(path)) {
    const found = findForeignFile(join(path, name))
    if (found) return found
  }
  return undefined
}

/** One touch of the administrator's leaves files that the server may not open, and its database doesn't say which. */
export function failOpening(folder: string, error: unknown): never {
  const above = dirname(folder)
  // others' folders may be open to him, as a container's are
  const isShut = (error as NodeJS.ErrnoException).code === 'EACCES'
  const file = findForeignFile(folder) ?? (isShut ? [`${folder}.lock`, above].find(isForeign) : undefined)
  if (!file || process.getuid?.() === 0) throw error
  throw new Error(`${file} belongs to another user: give all of ${above} to the one who runs the server (chown -R).`)
}
