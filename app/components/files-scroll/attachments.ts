/** Checks the size of files that a user attaches to a record, and uploads them. The chat uses only the check. */
import { extensionOf, megabytes } from '#model/files.ts'
import { reasonOf } from '#app/common/request/failure.ts'
import { modal } from '#app/kit/dialogs.ts'
import { upload } from '#app/kit/files.ts'

export interface Attachment {
  path: string
  /** In MB, with two decimals. */
  size: number
  name: string
  Type: string
}

const attachmentOf = (file: File, path: string): Attachment => ({
  path,
  size: megabytes(file.size),
  name: file.name,
  Type: extensionOf(file.name) || '.NUL',
})

/** Tells the user which files are too large, and returns the others. */
export async function withinLimit(files: File[], limit: number, what: '上传' | '发送', sizeOf = megabytes) {
  const isTooLarge = (file: File) => sizeOf(file.size) >= limit
  const largeFiles = files.filter(isTooLarge)
  if (largeFiles.length) {
    const content = largeFiles.map(({ name }) => `${name} 超过 ${limit} MB限制，无法${what}！`).join('\n')
    await modal({ title: '提示', content, showCancel: false })
  }
  return files.filter((file) => !isTooLarge(file))
}

export interface Uploaded {
  attachments: Attachment[]
  failures: string[]
}

/** `progress` gets the uploaded part of all files together, 0 to 1. */
export async function uploadAll(files: File[], progress: (part: number) => void): Promise<Uploaded> {
  const uploadedBytes = files.map(() => 0)
  const total = files.reduce((sum, { size }) => sum + size, 0) || 1
  const results = await Promise.allSettled(
    files.map((file, place) =>
      upload(file, file.name, (part) => {
        uploadedBytes[place] = part * file.size
        progress(uploadedBytes.reduce((sum, size) => sum + size, 0) / total)
      }),
    ),
  )
  const uploaded: Uploaded = { attachments: [], failures: [] }
  for (const [place, result] of results.entries()) {
    const file = files[place]!
    if (result.status === 'fulfilled') uploaded.attachments.push(attachmentOf(file, result.value))
    else uploaded.failures.push(`《${file.name}》上传失败，${reasonOf(result.reason)}`)
  }
  return uploaded
}
