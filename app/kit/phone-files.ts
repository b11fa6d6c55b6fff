/** Writes, opens and shares files on Android and iOS. The phone takes them only as Base64 texts, piece by piece. */
import { askPhone, system } from './bridge.ts'

const PIECE = 1024 * 1024

/** Phones take names of 255 bytes, and a Chinese letter has three. */
const LONGEST_NAME = 80

/** Replaces characters that phones refuse (? by ？). A long name loses its beginning, not the type at its end. */
const nameForPhone = (name: string) =>
  name
    .replace(/[<>:"/\\|?*]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) + 0xfee0))
    .slice(-LONGEST_NAME)
    .replace(/^\.+/, '')

async function write(file: Blob, names: string[], directory: 'DOCUMENTS' | 'CACHE'): Promise<string> {
  const path = names.map(nameForPhone).join('/')
  const writePiece = async (at: number) =>
    askPhone('Filesystem', at ? 'appendFile' : 'writeFile', {
      path,
      directory,
      recursive: true,
      data: await base64Of(file.slice(at, at + PIECE)),
    })
  const { uri } = await writePiece(0)
  for (let at = PIECE; at < file.size; at += PIECE) await writePiece(at)
  return uri
}

const base64Of = (piece: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).replace(/^.*?,/, ''))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(piece)
  })

/** On iOS the user opens and saves files from the sharing sheet. If he closes it, nothing has failed. */
const openAt = async (uri: string) => (system === 'android' ? askPhone('Phone', 'open', { uri }) : share(uri))

const share = (uri: string): Promise<boolean> =>
  askPhone('Share', 'share', { files: [uri], dialogTitle: '分享' }).then(
    () => true,
    () => false,
  )

/** Users can give these files any name. In a folder of their own the files cannot overwrite those of the app. */
const writeForOtherApps = (file: Blob, name: string) => write(file, ['passed-on', name], 'CACHE')

export async function open(file: Blob, name: string) {
  await openAt(await writeForOtherApps(file, name))
}

export async function save(file: Blob, folders: string[], name: string) {
  const uri = await write(file, [...folders, name], 'DOCUMENTS')
  return () => openAt(uri)
}

export const sharePicture = async (picture: File) => share(await writeForOtherApps(picture, picture.name))

export async function savePicture(picture: File): Promise<boolean> {
  if (system !== 'android') return sharePicture(picture)
  const uri = await writeForOtherApps(picture, picture.name)
  await askPhone('Phone', 'saveToAlbum', { uri, name: picture.name, type: picture.type })
  return true
}
