import { picture } from '#app/common/picture.ts'
import { hideLoading, loading, toast } from '#app/kit/dialogs.ts'
import { download, openFile } from '#app/kit/files.ts'

/** Fetches an uploaded file for the app of the phone that can show it. */
export async function openStored(path: string, name: string) {
  loading('下载中，请稍候.....')
  try {
    const file = await download(picture(path))
    hideLoading()
    toast('下载完成')
    await openFile(file, name).catch(() => toast('打开文件失败!'))
  } catch (error) {
    hideLoading()
    toast((error as Error).message)
  }
}
