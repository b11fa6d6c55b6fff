/** The photos, recordings and other files that the user sends. The phone stores each until the server has it. */
import { toRaw } from 'vue'
import { kindOfFile, PICTURE, type ContentType } from '#model/chat.ts'
import { extensionOf } from '#model/files.ts'
import { CloudError } from '#app/kit/cloud.ts'
import { toast } from '#app/kit/dialogs.ts'
import { addressOf, upload } from '#app/kit/files.ts'
import { shrink } from '#app/kit/shrink.ts'
import type { Unsent } from '#app/common/data/da.ts'
import { isUnsent, keepFile, keptFile, storeChange } from './unsent.ts'

const kindOf = ({ name }: File) => kindOfFile(extensionOf(name))

export type FileDescription = Pick<Unsent, 'file'> & { contentType?: ContentType }

export const describeFile = (file: File): FileDescription =>
  file.type.startsWith('image/')
    ? { contentType: PICTURE, file: 'photo' }
    : { contentType: kindOf(file), file: 'ready' }

const preparedFiles = new WeakMap<Unsent, Promise<File | undefined>>()

/** Prepares each file once, and shows it in its message. Without `chosen` it is read from the phone's storage. */
export function shrinkAndShow(one: Unsent, chosen?: File): Promise<File | undefined> {
  const message = toRaw(one)
  const file = preparedFiles.get(message) ?? readAndShrink(one, chosen)
  preparedFiles.set(message, file)
  return file
}

async function readAndShrink(one: Unsent, chosen?: File): Promise<File | undefined> {
  const { item } = one
  const isPhoto = one.file === 'photo'
  const storing = chosen && keepFile(one, chosen)
  const original = chosen ?? (await keptFile(one))
  if (!original) return void preparedFiles.delete(toRaw(one))
  const file = isPhoto ? await inMemory(await shrink(original)) : original
  if (!isUnsent(item.hasBeenSentId)) return file
  // The chat takes a file's name from the end of its address. A local file's address ends with a random id.
  item.content = `${addressOf(file).address}#/${encodeURIComponent(file.name)}`
  item.contentType = kindOf(file)
  one.file = 'ready'
  storeChange(one)
  void tellIfFull(one, isPhoto ? keepFile(one, file) : storing)
  return file
}

/** The user may delete the photo from his album before it is sent: a chosen file then can't be read any more. */
const inMemory = (file: File) =>
  file.arrayBuffer().then(
    (content) => new File([content], file.name, { type: file.type }),
    () => file,
  )

async function tellIfFull({ item }: Unsent, storing?: Promise<boolean>) {
  if ((await storing) === false && isUnsent(item.hasBeenSentId)) toast('手机存储空间不足，消息发出前请不要关闭应用')
}

export async function uploadFile(one: Unsent) {
  const file = await shrinkAndShow(one)
  // the user has deleted the message meanwhile, or signed out
  if (!isUnsent(one.item.hasBeenSentId)) return
  // the phone had no room to store the file, and lost it when the app was closed
  if (!file) throw new CloudError('内容没有保存下来，请重新录制或选择', 410)
  const content = await upload(file, file.name)
  one.file = ''
  one.item.content = content
  storeChange(one)
}
