/** From a list to the next page, and back with what was picked. */
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { emit } from '#app/kit/bus.ts'
import { toast } from '#app/kit/dialogs.ts'
import { navigateBack } from '#app/kit/pages.ts'
import { directoryOf } from '#app/templates/entityPage.ts'
import type { MainEvent } from '#app/templates/entityPage.ts'
import type { List } from './list.ts'
import { modeOf } from './modes.ts'

/** Hands records to the page that waits for them. */
export function pick(picked: Doc | Doc[]) {
  emit('selectData', picked)
  void navigateBack(1)
}

export function toShow(list: List, [index, , row, colname]: MainEvent) {
  const { fa } = list
  const { tap = openRecord } = modeOf(fa.opid)
  if (fa.opid !== 'SelId' && fa.config.img3 === 'affirm.png') pickOne(list, row)
  else tap(list, row, index, colname)
}

function pickOne({ fa }: List, row: Doc) {
  if (Number(row.isStatistics) === 1 && !(Number(row.existCount) > 0) && da.mainDetail?.symbols === '-') {
    return toast(`存量不足：${row.existCount}`)
  }
  if (!row._id) return toast('参数错误')
  fa.sign = ''
  pick(row)
}

export const open = (list: List, page: string) => list.$href(directoryOf(list.$page.route) + page)

export function openRecord(list: List, row: Doc) {
  if (list.fa.permission.look === false && row.uid !== da.uid) return toast('没有访问权限')
  open(list, `Edit?_id=${row._id}&back=1`)
}

export function addUrl(list: List) {
  const { fa } = list
  if (fa.maxCount && list.total >= fa.maxCount) return toast('记录量超限，不能再添加！')
  if (!list.addShow) return
  const id = fa.optionid
  if (list.$page.route.endsWith('/ListNoEnd')) open(list, `ListNoEnd?NoEndId=${id}&back=1`)
  else if (fa.opid === 'guId') open(list, `Edit?guId=${id}&back=1`)
  // a new record passes the list by, to the editor that waits behind it
  else if (fa.sign) open(list, `Edit?addId=${id}&back=2&sign=1`)
  else open(list, `Edit?id=${id}&back=1`)
}
