/** Sends a friend what was picked or spoken, once it has been uploaded, and tells the user what was not. */
import { kindOfFile, VOICE } from '#model/chat.ts'
import type { Doc } from '#model/request.ts'
import { say } from '#app/common/chat/chat.ts'
import { reasonOf } from '#app/common/request/failure.ts'
import { insist } from '#app/common/chat/patience.ts'
import { toast } from '#app/kit/dialogs.ts'
import { upload } from '#app/kit/files.ts'
import type { SentFile } from '../files-master/files-master.vue'

export const sendFile = (friend: Doc, { path: content, type }: SentFile) =>
  void say(friend, { content, contentType: kindOfFile(type) })

/** `uploaded` runs when it has arrived, or failed. */
export async function sendRecording(friend: Doc, recording: File, contentDuration: number, uploaded: () => void) {
  const { name } = recording
  try {
    const content = await insist(() => upload(recording, name)).finally(uploaded)
    await say(friend, { content, contentType: VOICE, contentDuration })
    toast(`《${name}》发送成功！`)
  } catch (error) {
    toast(`《${name}》发送失败，${reasonOf(error)}`)
  }
}
