/** The user exports a list, a record or a sheet as a spreadsheet file. */
import { now } from '#model/clock.ts'
import { formatDate } from '#model/dates.ts'
import { internalTitles } from '#app/common/paper/export.ts'
import type { Row } from '#app/common/paper/export.ts'
import type { PageData } from '#app/common/data/com.ts'
import { modal, toast, waitFor } from '#app/kit/dialogs.ts'
import { saveFile } from '#app/kit/files.ts'
import { pause } from '#app/kit/life.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import { sheetPage } from './sheet-page.ts'

const TIME_TO_READ = 1000

const FOLDER = '导出的Excel'

/**
 * Without rows it ends silently, before a file is made or a dialog is shown.
 */
export async function excelout1(this: { fa: PageData }, [, , rows, title]: MainEvent) {
  if (!rows?.length) return
  const name = fileName(title)
  const sheet = new Blob([sheetPage(rows as Row[])], { type: 'application/vnd.ms-excel' })
  // The pause is part of the awaited work, so the toast about success comes at least a second
  // after the file is saved.
  const save = async () => {
    const openFile = await saveFile(sheet, [FOLDER, name], `${name}.xls`)
    await pause(TIME_TO_READ)
    return openFile
  }
  // An error and a missing result both end as `undefined`, so one check covers both.
  const openFile = await waitFor(save, '正在导出').catch(() => undefined)
  if (!openFile) return toast('导出失败,请确认是否授权文件权限')
  toast('成功导出', 'success')
  await pause(TIME_TO_READ)
  const content = '导出成功，您可以打开(用金山文档WPS) 或发送到 QQ / E-mail 等！'
  const internalColumns = internalTitles(this.fa, rows as Row[])
  const warning = internalColumns.length ? `\n文件里有${internalColumns.join('、')}，发给别人前请先删去。` : ''
  await modal({ title: '提示', content: content + warning, showCancel: false })
  // The file is already saved here, so a failure to open it only brings a toast.
  await openFile().catch(() => toast('打开文件失败!'))
}

/**
 * Dropping all but digits turns "2026-03-05 10:20:30" into 20260305102030. Slashes are replaced
 * last, over the whole name, so those in the title go too.
 */
export const fileName = (title: string) =>
  `${title}${formatDate(now(), 'YYYY-MM-DD hh:mm:ss').data.replace(/\D/g, '')}(用wps打开)`.replace(/[\\/]/g, '|')
