/** Files that the user chooses and uploads, downloads, opens and saves. */
import { FILES } from '#model/files.ts'
import { showQuestion } from './question.ts'
import { system } from './bridge.ts'
import { emit } from './bus.ts'
import { CloudError, identityHeaders } from './cloud.ts'
import { onServer } from './server.ts'
import { fetchWhole } from './fetch-whole.ts'

const MINUTE = 60_000

export type Source = 'album' | 'camera'

/** Browsers open the file chooser only right after a tap. There are no files if the user cancels. */
export const chooseFiles = ({ several = true, accept = '' } = {}) => choose({ multiple: several, accept })

export async function choosePictures({ several = true, sources = ['album', 'camera'] as Source[] } = {}) {
  const source = system === 'android' && sources.length > 1 ? await askSource() : sources[0]
  if (!source) return []
  return choose({ multiple: several, accept: 'image/*' }, source === 'camera')
}

const askSource = async () => showQuestion<Source | undefined>((await import('./picture-source.vue')).default)

function choose(settings: { multiple: boolean; accept: string }, fromCamera = false) {
  const input = Object.assign(document.createElement('input'), { type: 'file', hidden: true }, settings)
  if (fromCamera) input.setAttribute('capture', 'environment')
  // some browsers never report the choice if the chooser is not in the document
  document.body.append(input)
  return new Promise<File[]>((resolve) => {
    const end = () => {
      input.remove()
      resolve([...(input.files ?? [])])
    }
    input.addEventListener('change', end, { once: true })
    input.addEventListener('cancel', end, { once: true })
    input.click()
  })
}

/** Returns the file's address on the server. `progress` gets the part that has arrived, from 0 to 1. */
export function upload(file: Blob, name: string, progress: (part: number) => void = () => {}): Promise<string> {
  const request = new XMLHttpRequest()
  request.open('POST', onServer(`${FILES}?name=${encodeURIComponent(name)}`))
  for (const [header, value] of Object.entries(identityHeaders())) request.setRequestHeader(header, value)
  request.setRequestHeader('content-type', 'application/octet-stream')
  return new Promise((resolve, reject) => {
    const failed = () => reject(new CloudError('连接失败，请检查网络！', 0))
    let silence = setTimeout(() => request.abort(), MINUTE)
    request.upload.addEventListener('progress', ({ loaded, total }) => {
      clearTimeout(silence)
      silence = setTimeout(() => request.abort(), MINUTE)
      if (total) progress(loaded / total)
    })
    request.addEventListener('error', failed)
    request.addEventListener('abort', failed)
    request.addEventListener('loadend', () => clearTimeout(silence))
    request.addEventListener('load', () => {
      const reply = readReply(request.responseText)
      if (request.status === 401) emit('signedOut')
      if (request.status === 200 && reply.path) resolve(reply.path)
      else reject(new CloudError(reply.msg || '操作失败', request.status))
    })
    request.send(file)
  })
}

function readReply(text: string): { path?: string; msg?: string } {
  try {
    return JSON.parse(text) ?? {}
  } catch {
    return {}
  }
}

export const download = (address: string): Promise<Blob> => fetchWhole(address, '下载失败，请检查网络！')

/** Shows a file in another app of the phone. A browser only saves it among its downloads. */
export async function openFile(file: Blob, name: string) {
  if (system) await (await import('./phone-files.ts')).open(file, name)
  else saveByBrowser(file, name)
}

/** Saves a file in the phone's documents or a browser's downloads. On a phone, the returned function opens it. */
export async function saveFile(file: Blob, folders: string[], name: string): Promise<() => Promise<unknown>> {
  if (system) return (await import('./phone-files.ts')).save(file, folders, name)
  saveByBrowser(file, name)
  return async () => {}
}

/**
 * Saves a picture in the album, or in a browser's downloads. On iOS the user saves it from the sharing sheet: if he
 * closes the sheet, this returns false.
 */
export async function savePicture(picture: File): Promise<boolean> {
  if (system) return (await import('./phone-files.ts')).savePicture(picture)
  saveByBrowser(picture, picture.name)
  return true
}

function saveByBrowser(file: Blob, name: string) {
  const address = URL.createObjectURL(file)
  const link = Object.assign(document.createElement('a'), { href: address, download: name })
  link.click()
  // the browser may still be writing the file
  setTimeout(() => URL.revokeObjectURL(address), MINUTE)
}

/** An address by which the page can show a picture that is not uploaded yet. `forget` frees the memory. */
export function addressOf(picture: Blob | string) {
  if (typeof picture === 'string') return { address: picture, forget() {} }
  const address = URL.createObjectURL(picture)
  return { address, forget: () => URL.revokeObjectURL(address) }
}

/** True for a file that is only on this phone. Its address is lost when the app is closed. */
export const isLocal = (address: string) => address.startsWith('blob:')

/** The address with the name of the server, so that other apps can load the file. */
export const fullAddress = (address: string) => new URL(onServer(address), location.origin).href
