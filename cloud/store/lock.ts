import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { lockByPipe, lockBySocket } from './socket-lock.ts'

/** Locks a folder, and returns the function that releases it; undefined while another process holds the folder. */
export type Lock = (folder: string) => Promise<(() => void) | undefined>

/** Refuses a second process on an embedded database's folder: two would silently lose records. */
export async function lockFolder(folder: string): Promise<() => void> {
  const releases: (() => void)[] = []
  const release = () => releases.splice(0).forEach((one) => one())
  try {
    for (const lock of [process.platform === 'win32' ? lockByPipe : lockBySocket, lockForOlder])
      releases.push(await lockPatiently(lock, folder))
    return release
  } catch (error) {
    release()
    throw error
  }
}

/** Waits a moment for a server that is just being shut down. */
async function lockPatiently(lock: Lock, folder: string) {
  for (const end = Date.now() + 2000; ;) {
    const release = await lock(folder)
    if (release) return release
    if (Date.now() > end) throw inUse(folder, lock)
    // Two processes that start at the same moment can both give way. After a random pause one of them comes first.
    await new Promise((resolve) => setTimeout(resolve, 200 * Math.random()))
  }
}

function inUse(folder: string, lock: Lock) {
  // a copy of a running server's folder contains the lock file, and maybe not all records
  const orCopied = `, or was copied while it was: copy it anew while the server stands still, or delete ${folder}.lock`
  return new Error(
    `The database folder ${folder} is in use by another process${lock === lockForOlder ? orCopied : ''}.`,
  )
}

/** Locks by a process id in a file. Earlier builds know only this lock, and an operator can go back to such a build. */
const lockForOlder: Lock = async (folder) => {
  const file = `${folder}.lock`
  const [pid, begin] = contentOf(file).split(' ')
  if (begin && begin === beginOf(Number(pid))) return
  writeFileSync(file, `${process.pid} ${beginOf(process.pid)}`)
  return () => rmSync(file, { force: true })
}

/** Returns a process's start time, or '' if it has ended. A new process can have the same id, but not the same time. */
function beginOf(pid: number) {
  // macOS and Windows have no such file: there the start time is always ''
  const behindName = contentOf(`/proc/${pid}/stat`).split(') ').at(-1)!.split(' ')
  const [state, startTime = ''] = [behindName[0], behindName[19]]
  const isDead = state === 'Z' || state === 'X'
  return isDead ? '' : startTime
}

function contentOf(file: string) {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
