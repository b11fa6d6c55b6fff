/*
 * Uploads the files of the pictures folder and returns their addresses by file name without the
 * ending, so 'tea-box.png' is found as 'tea-box'.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Session } from './session.ts'

const folder = 'scripts/demo/pictures'

export async function uploadPictures(session: Session): Promise<Record<string, string>> {
  const files = readdirSync(folder)
  const paths = await Promise.all(files.map((file) => session.upload(file, readFileSync(join(folder, file)))))
  return Object.fromEntries(files.map((file, at) => [basename(file, '.png'), paths[at]!]))
}
