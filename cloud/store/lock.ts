import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { lockByPipe, lockBySocket } from './socket-lock.ts'

/** Undefined while somebody else holds it. */
export type Lock = (folder: string) => Promise<(() => void) | undefined>

/** Two processes on one embedded folder would silently lose rows: the second one is kept out. Returns the release. */
export async function lockFolder(folder: string): Promise<() => void> {
  const releases: (() => void)[] = []
  const release = () => releases.splice(0).forEach((one) => one())
  try {
    for (const lock of [process.platform === 'win32' ? lockByPipe : lockBySocket, lockForOlder])
      releases.push(await patiently(lock, folder))
    return release
  } catch (error) {
    release()
    throw error
  }
}

/** Who was told to end may still be writing. */
async function patiently(lock: Lock, folder: string) {
  for (const end = Date.now() + 2000; ;) {
    const release = await lock(folder)
    if (release) return release
    if (Date.now() > end) throw inUse(folder, lock)
    // two who come at once may both give way: the next time they don't come at once
    await new Promise((resolve) => setTimeout(resolve, 200 * Math.random()))
  }
}

function inUse(folder: string, lock: Lock) {
  // a copy has brought the file along, and maybe not all records
  const orCopied = `, or was copied while it was: copy it anew while the server stands still, or delete ${folder}.lock`
  return new Error(
    `The database folder ${folder} is in use by another process${lock === lockForOlder ? orCopied : ''}.`,
  )
}

/**
 * Earlier builds, to which somebody may go back, know of each other by a file with the holder's process id and the time
 * at which he began. Only Linux tells that time, without which an id says nothing.
 */
const lockForOlder: Lock = async (folder) => {
  const file = `${folder}.lock`
  const [pid, begin] = contentOf(file).split(' ')
  if (begin && begin === beginOf(Number(pid))) return
  writeFileSync(file, `${process.pid} ${beginOf(process.pid)}`)
  return () => rmSync(file, { force: true })
}

/** Nothing for a process that has ended, also when its parent has not yet asked how. */
function beginOf(pid: number) {
  const stat = contentOf(`/proc/${pid}/stat`).split(') ').at(-1)!.split(' ')
  return stat[0] === 'Z' || stat[0] === 'X' ? '' : (stat[19] ?? '')
}

function contentOf(file: string) {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}
