/**
 * Whoever holds a folder listens at a socket beside it. That can be seen from another container, where a process id
 * means nothing, and ends with its holder, however he ends.
 */
import { createHash, randomBytes } from 'node:crypto'
import { closeSync, linkSync, openSync, readdirSync, realpathSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { basename, dirname, join, relative } from 'node:path'
import type { Lock } from './lock.ts'

/**
 * The sockets of a folder are numbered, and the newest one stays when its holder has gone: so nobody can take a number
 * that was given before, however long ago he looked.
 */
export const lockBySocket: Lock = async (folder) => {
  const { place, close } = shortPlace(dirname(folder))
  const name = `${basename(folder)}.socket`
  const mine = join(place, `${name}.${randomBytes(4).toString('hex')}`)
  const numbers = () =>
    readdirSync(place).flatMap((file) => (file.startsWith(`${name}-`) ? +file.split('-').at(-1)! : []))
  const newest = () => Math.max(0, ...numbers())
  const at = (number: number) => join(place, `${name}-${number}`)
  try {
    const last = newest()
    if (last && (await isHeld(at(last)))) return
    const server = await listen(mine).catch((error) => unguarded(folder, error))
    if (!server) return () => {}
    if (!isNamed(mine, at(last + 1)) || newest() > last + 1) return void server.close()
    for (const number of numbers()) if (number <= last) rmSync(at(number), { force: true })
    return () => void server.close()
  } finally {
    rmSync(mine, { force: true })
    close()
  }
}

/** Some folders that a machine shares with others take no sockets: then it is up to whoever starts the servers. */
function unguarded(folder: string, error: NodeJS.ErrnoException) {
  if (error.code === 'EACCES' || error.code === 'ENOENT') throw error
  console.warn(`Nothing can keep a second server out of ${folder}, which would lose records (${error.code}).`)
}

/** The address of a socket has room for a hundred bytes, forty of them for our own names; the rest is cut off in silence. */
const ROOM = 60

/** A short way to a folder, until it is closed. */
function shortPlace(folder: string) {
  const place = [folder, relative('.', folder) || '.'].find((one) => Buffer.byteLength(one) < ROOM)
  if (place) return { place, close() {} }
  if (process.platform !== 'linux')
    throw new Error(`The path of ${folder} is too long: name a shorter one in DATA_DIR.`)
  const open = openSync(folder, 'r')
  return { place: `/proc/self/fd/${open}`, close: () => closeSync(open) }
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
    caller.once('error', (error: NodeJS.ErrnoException) =>
      ['ECONNREFUSED', 'ENOENT'].includes(error.code!) ? resolve(false) : reject(error),
    )
  })

/** Only one process can give its socket a number. */
function isNamed(mine: string, file: string) {
  try {
    linkSync(mine, file)
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false
    throw error
  }
}

/** Windows has names for this that lie in no folder. */
export const lockByPipe: Lock = async (folder) => {
  const place = join(realpathSync.native(dirname(folder)), basename(folder)).toLowerCase()
  const sign = createHash('sha256').update(place).digest('hex')
  try {
    const server = await listen(`\\\\.\\pipe\\office-${sign}`)
    return () => void server.close()
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') return
    throw error
  }
}
