import { linkSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'

/**
 * Two processes on one embedded folder would silently lose rows: a file with the holder's process id keeps the second
 * one out. What a dead process left behind is taken over. Returns the release.
 */
export function lockFolder(folder: string): () => void {
  const file = `${folder}.lock`
  const mine = `${file}.${process.pid}`
  writeFileSync(mine, identity(process.pid)!)
  try {
    for (;;) {
      if (createdFrom(mine, file)) return () => rmSync(file, { force: true })
      const holder = contentOf(file)
      if (holder && holder === identity(parseInt(holder))) {
        throw new Error(`The database folder ${folder} is in use by process ${parseInt(holder)}.`)
      }
      if (holder !== undefined) discard(file, holder)
    }
  } finally {
    rmSync(mine, { force: true })
  }
}

/** Appears with its content, or not at all. */
function createdFrom(source: string, file: string) {
  try {
    linkSync(source, file)
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false
    throw error
  }
}

/** Only one process can move the file away; one that got a newer lock by mistake puts it back. */
function discard(file: string, dead: string) {
  const aside = `${file}.${process.pid}.dead`
  try {
    renameSync(file, aside)
  } catch {
    return
  }
  if (contentOf(aside) !== dead) createdFrom(aside, file)
  rmSync(aside, { force: true })
}

const contentOf = (file: string) => {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return undefined
  }
}

/** A process id with the time the process began, since containers give the same ids again. */
function identity(pid: number): string | undefined {
  try {
    process.kill(pid, 0)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EPERM') return undefined
  }
  const began = contentOf(`/proc/${pid}/stat`)?.split(') ').at(-1)?.split(' ')[19] ?? ''
  return `${pid} ${began}`
}
