/** Sends to a friend what was typed, picked or spoken, and tells the user what did not go. */
import { kindOfFile, VOICE } from '#model/chat.ts'
import type { Doc } from '#model/request.ts'
import { say, sendDraft } from '#app/common/chat/chat.ts'
import { toast } from '#app/kit/dialogs.ts'
import { upload } from '#app/kit/files.ts'
import type { SentFile } from '../files-master/files-master.vue'
import { reasonOf } from '../files-scroll/attachments.ts'

export const sendText = (friend: Doc): Promise<void> =>
  sendDraft(friend).catch((error) => toast(`发送失败，${reasonOf(error)}`))

/** One after the other: those behind one that could not be sent are not sent either. */
export async function sendFiles(friend: Doc, files: SentFile[]) {
  for (const { path: content, name, type } of files) {
    try {
      await say(friend, { content, contentType: kindOfFile(type) })
    } catch (error) {
      return toast(`《${name}》发送失败，${reasonOf(error)}`)
    }
  }
}

/** `uploaded` runs when it has arrived, or failed. */
export async function sendRecording(friend: Doc, recording: File, contentDuration: number, uploaded: () => void) {
  const { name } = recording
  try {
    const content = await upload(recording, name).finally(uploaded)
    await say(friend, { content, contentType: VOICE, contentDuration })
    toast(`《${name}》发送成功！`)
  } catch (error) {
    toast(`《${name}》发送失败，${reasonOf(error)}`)
  }
}
