/** The photos, recordings and other files that messages bring: each is on the phone before it is sent, like its message. */
import { toRaw } from 'vue'
import { kindOfFile, PICTURE, type ContentType } from '#model/chat.ts'
import { extensionOf } from '#model/files.ts'
import { CloudError } from '#app/kit/cloud.ts'
import { toast } from '#app/kit/dialogs.ts'
import { addressOf, upload } from '#app/kit/files.ts'
import { shrink } from '#app/kit/shrink.ts'
import type { Unsent } from '#app/common/data/da.ts'
import { isUnsent, keepFile, keepUnsent, keptFile } from './unsent.ts'

const kindOf = ({ name }: File) => kindOfFile(extensionOf(name))

export type Begun = Pick<Unsent, 'file'> & { contentType?: ContentType }

/** What its message begins with. */
export const begun = (file: File): Begun =>
  file.type.startsWith('image/')
    ? { contentType: PICTURE, file: 'photo' }
    : { contentType: kindOf(file), file: 'ready' }

const ready = new WeakMap<Unsent, Promise<File | undefined>>()

/** Has it shown in the chat, and ready to travel; `chosen` is one that is not on the phone yet. */
export function prepare(one: Unsent, chosen?: File): Promise<File | undefined> {
  const message = toRaw(one)
  const file = ready.get(message) ?? made(one, chosen)
  ready.set(message, file)
  return file
}

async function made(one: Unsent, chosen?: File): Promise<File | undefined> {
  const { item } = one
  const isPhoto = one.file === 'photo'
  const isKept = chosen && keepFile(one, chosen)
  const original = chosen ?? (await keptFile(one))
  if (!original) return void ready.delete(toRaw(one))
  const file = isPhoto ? await shrink(original) : original
  if (!isUnsent(item.hasBeenSentId)) return file
  // its name follows the address, as it does in the cloud; the chat goes on showing it after it was sent
  item.content = `${addressOf(file).address}#/${encodeURIComponent(file.name)}`
  item.contentType = kindOf(file)
  one.file = 'ready'
  keepUnsent(one)
  void tellIfFull(one, isPhoto ? keepFile(one, file) : isKept)
  return file
}

async function tellIfFull({ item }: Unsent, isKept?: Promise<boolean>) {
  if ((await isKept) === false && isUnsent(item.hasBeenSentId)) toast('手机存储空间不足，消息发出前请不要关闭应用')
}

/** Resolves once the file is in the cloud, and its message says where. */
export async function uploadFile(one: Unsent) {
  const file = await prepare(one)
  // deleted meanwhile, or its writer has gone
  if (!isUnsent(one.item.hasBeenSentId)) return
  // the phone was full, and the app was closed all the same
  if (!file) throw new CloudError('内容没有保存下来，请重新录制或选择', 410)
  const content = await upload(file, file.name)
  one.file = ''
  one.item.content = content
  keepUnsent(one)
}
