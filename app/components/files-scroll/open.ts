import { picture } from '#app/common/picture.ts'
import { toast, waitFor } from '#app/kit/dialogs.ts'
import { download, openFile } from '#app/kit/files.ts'

/** Downloads an uploaded file, and opens it in another app of the phone. A browser only saves it. */
export async function openStored(path: string, name: string) {
  try {
    const file = await waitFor(download(picture(path)), '下载中，请稍候.....')
    toast('下载完成')
    await openFile(file, name).catch(() => toast('打开文件失败!'))
  } catch (error) {
    toast((error as Error).message)
  }
}
