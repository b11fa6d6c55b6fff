/** Writes the rows that a list, an editor or a sheet hands over into a spreadsheet file. */
import { formatDate } from '#model/dates.ts'
import type { Row } from '#app/common/fun/export.ts'
import { hideLoading, loading, modal, toast } from '#app/kit/dialogs.ts'
import { saveFile } from '#app/kit/files.ts'
import { later } from '#app/kit/life.ts'
import type { MainEvent } from '#app/common/data/event.ts'
import { sheetPage } from './sheet-page.ts'

const A_MOMENT = 1000

export function excelout1([, , rows, title]: MainEvent) {
  if (!rows?.length) return
  loading('正在导出')
  try {
    saveFile(new Blob([sheetPage(rows as Row[])], { type: 'application/vnd.ms-excel' }), `${fileName(title)}.xls`)
  } catch {
    return toast('导出失败,请确认是否授权文件权限')
  }
  later(A_MOMENT, () => {
    hideLoading()
    toast('成功导出', 'success')
    // the phone opens the file itself, or keeps it among its downloads
    const content = '导出成功，您可以打开(用金山文档WPS) 或发送到 QQ / E-mail 等！'
    later(A_MOMENT, () => void modal({ title: '提示', content, showCancel: false }))
  })
}

export const fileName = (title: string) =>
  `${title}${formatDate('', 'YYYY-MM-DD hh:mm:ss').data.replace(/\D/g, '')}(用wps打开)`.replace(/[\\/]/g, '|')
