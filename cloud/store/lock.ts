import { linkSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'

/**
 * Two processes on one embedded folder would silently lose rows: a file with the holder's process id keeps the second
 * one out. What a dead process left behind is taken over. Returns the release.
 */
export async function lockFolder(folder: string): Promise<() => void> {
  const file = `${folder}.lock`
  const mine = `${file}.${process.pid}`
  writeFileSync(mine, identity(process.pid)!)
  try {
    for (;;) {
      if (createdFrom(mine, file)) return () => rmSync(file, { force: true })
      const holder = contentOf(file)
      if (holder && !(await hasEnded(holder))) {
        throw new Error(`The database folder ${folder} is in use by process ${parseInt(holder)}.`)
      }
      if (holder !== undefined) discard(file, holder)
    }
  } finally {
    rmSync(mine, { force: true })
  }
}

/** A process that was killed a moment ago may still be on its way out. */
async function hasEnded(holder: string) {
  for (const end = Date.now() + DYING; holder === identity(parseInt(holder));) {
    if (Date.now() > end) return false
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  return true
}

const DYING = 2000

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
  const stat = contentOf(`/proc/${pid}/stat`)?.split(') ').at(-1)?.split(' ') ?? []
  // it is dead, and only its parent has not yet asked how it ended
  if (stat[0] === 'Z' || stat[0] === 'X') return undefined
  return `${pid} ${stat[19] ?? ''}`
}
