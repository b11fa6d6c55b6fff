import { randomBytes } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { chinaParts, now } from '#model/clock.ts'
import { extensionOf, FILE_LIMIT, isTooLarge } from '#model/files.ts'
import { Refusal } from '#cloud/store/index.ts'

/** Each file gets a folder with a random name. So files can have the same name, and strangers can't guess addresses. */
export async function storeFile(bytes: Readable, folder: string, givenName: string) {
  const ownFolder = `${monthFolder()}/${randomBytes(16).toString('base64url')}`
  const name = nameFor(givenName)
  await mkdir(`${folder}/${ownFolder}`, { recursive: true })
  try {
    const file = createWriteStream(`${folder}/${ownFolder}/${name}`, { flags: 'wx', flush: true })
    await pipeline(bytes, withinLimit, file)
    return { place: `${ownFolder}/${encodeURIComponent(name)}`, size: file.bytesWritten }
  } catch (error) {
    await rm(`${folder}/${ownFolder}`, { recursive: true, force: true })
    throw error
  }
}

export function monthFolder() {
  const { year, month } = chinaParts(now())
  return `${year}${String(month).padStart(2, '0')}`
}

/** Counts the bytes that arrive: the length that the sender has announced may be missing or untrue. */
async function* withinLimit(bytes: AsyncIterable<Buffer>) {
  let size = 0
  for await (const piece of bytes) {
    size += piece.length
    if (isTooLarge(size)) throw new Refusal(`超过 ${FILE_LIMIT} MB限制`, 413)
    yield piece
  }
}

const LONGEST_NAME = 40

/** The user's name for the file, without characters that a disk or an address can't have. */
export function nameFor(given: string): string {
  const name = given.replace(/^.*[\\/]/s, '').replace(/[^\p{L}\p{M}\p{N}\p{So} ()（）《》_.,，、+=@&-]/gu, '_')
  const extension = beginningOf(extensionOf(name).replace(/[^\p{L}\p{N}]/gu, ''), 10)
  const stem = (extensionOf(name) ? name.slice(0, name.lastIndexOf('.')) : name).replace(/^[. ]+/, '')
  const short = beginningOf(stem, LONGEST_NAME).replace(/[. ]+$/, '') || 'file'
  return extension ? `${short}.${extension}` : short
}

/** `slice` alone could cut a rare Chinese character or an emoji in two: no address can have half of one. */
const beginningOf = (text: string, length: number) => [...text].slice(0, length).join('')
