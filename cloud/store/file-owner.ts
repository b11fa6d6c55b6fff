import { lstatSync, readdirSync } from 'node:fs'
import { dirname, join } from 'node:path'

const isForeign = (path: string) => {
  const file = lstatSync(path, { throwIfNoEntry: false })
  return Boolean(file && process.getuid && file.uid !== process.getuid())
}

export function findForeignFile(path: string): string | undefined {
  if (isForeign(path)) return path
  if (!lstatSync(path, { throwIfNoEntry: false })?.isDirectory()) return undefined
  for (const name of readdirSync(path)) {
    const found = findForeignFile(join(path, name))
    if (found) return found
  }
  return undefined
}

/** Throws a clearer error if a file of the folder belongs to another user, such as root. Otherwise throws `error`. */
export function failOpening(folder: string, error: unknown): never {
  const above = dirname(folder)
  // the folder above may belong to another user and still be open to all, as in a container
  const isShut = (error as NodeJS.ErrnoException).code === 'EACCES'
  const file = findForeignFile(folder) ?? (isShut ? [`${folder}.lock`, above].find(isForeign) : undefined)
  if (!file || process.getuid?.() === 0) throw error
  throw new Error(`${file} belongs to another user: give all of ${above} to the one who runs the server (chown -R).`)
}
