/** Locks a folder by a socket beside it. The lock works across containers, and ends when its process is killed. */
import { createHash, randomBytes } from 'node:crypto'
import { closeSync, openSync, readdirSync, realpathSync, renameSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { basename, dirname, join, relative } from 'node:path'
import type { Lock } from './lock.ts'

/** A server first listens, then looks for other sockets. If two start at the same moment, one or both give way. */
export const lockBySocket: Lock = async (folder) => {
  const { place, close } = shortPlace(dirname(folder))
  const name = `${basename(folder)}.socket-`
  // each socket has a name of its own: so a dead one can be deleted at any time
  const suffix = randomBytes(4).toString('hex')
  const [newName, ownName] = [`${basename(folder)}.new-${suffix}`, name + suffix]
  try {
    const server = await listen(join(place, newName)).catch((error) => warnOfSecondServer(folder, error))
    if (!server) return () => {}
    // a socket with its final name has to answer, or another process deletes it
    renameSync(join(place, newName), join(place, ownName))
    const release = () => {
      server.close()
      rmSync(join(dirname(folder), ownName), { force: true })
    }
    const otherSockets = readdirSync(place).filter((file) => file.startsWith(name) && file !== ownName)
    try {
      for (const other of otherSockets) {
        if (await isHeld(join(place, other))) {
          release()
          return undefined
        }
        rmSync(join(place, other), { force: true })
      }
    } catch (error) {
      release()
      throw error
    }
    return release
  } finally {
    close()
  }
}

/** Some network folders can't hold sockets, and so can't be locked. The operator must not start two servers on them. */
function warnOfSecondServer(folder: string, error: NodeJS.ErrnoException) {
  if (error.code === 'EACCES' || error.code === 'ENOENT') throw error
  console.warn(`Nothing can keep a second server out of ${folder}, which would lose records (${error.code}).`)
}

/** The system silently cuts a socket's address off after a hundred bytes, of which the file's name takes forty. */
const BYTES_FOR_FOLDER = 60

/** A short path to a folder, which works until `close` is called. */
function shortPlace(folder: string) {
  const place = [folder, relative('.', folder) || '.'].find((one) => Buffer.byteLength(one) < BYTES_FOR_FOLDER)
  if (place) return { place, close() {} }
  if (process.platform !== 'linux')
    throw new Error(`The path of ${folder} is too long: name a shorter one in DATA_DIR.`)
  const descriptor = openSync(folder, 'r')
  return { place: `/proc/self/fd/${descriptor}`, close: () => closeSync(descriptor) }
}

const listen = (address: string) =>
  new Promise<Server>((resolve, reject) => {
    const server = createServer((caller) => caller.destroy())
    server.once('error', reject)
    server.listen(address, () => resolve(server.unref()))
  })

const isHeld = (file: string) =>
  new Promise<boolean>((resolve, reject) => {
    const caller = connect(file, () => {
      caller.destroy()
      resolve(true)
    })
    caller.once('error', (error: NodeJS.ErrnoException) => {
      if (['ECONNREFUSED', 'ENOENT'].includes(error.code!)) resolve(false)
      // the other process is just closing its socket
      else if (error.code === 'ECONNRESET') resolve(true)
      else reject(error)
    })
  })

/** On Windows a named pipe takes the socket's place. */
export const lockByPipe: Lock = async (folder) => {
  const place = join(realpathSync.native(dirname(folder)), basename(folder)).toLowerCase()
  const hash = createHash('sha256').update(place).digest('hex')
  try {
    const server = await listen(`\\\\.\\pipe\\office-${hash}`)
    return () => void server.close()
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') return
    throw error
  }
}
