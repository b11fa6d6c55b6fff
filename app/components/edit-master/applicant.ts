/** To apply for leave or money himself, a user needs a staff record: even the founder has to add his own first. */
import { da } from '#app/common/data/da.ts'
import { ownRights } from '#app/common/page/rights.ts'
import { href } from '#app/common/request/request.ts'
import { onReturn } from './checks.ts'
import type { Editor } from './editor.ts'

const STAFF_FORM = '/pages/tabbar/tabbar-5/group/personnel/staff/Edit'

export function explainMissingStaff(editor: Editor): string {
  if (!ownRights('T_staff').add) return '您还没有员工资料，不能申请。请联系管理员添加'
  editor.addOwnStaffRecord = () => openOwnStaffForm(editor)
  return '您还没有员工资料，添加后即可申请'
}

function openOwnStaffForm(editor: Editor) {
  const { nickname } = da.userInfo
  da.tempData = { nickname, nickname_fid: da.uid, tbname: 'T_friend' }
  void href(`${STAFF_FORM}?id=${da.gid}&back=1&str=${encodeURIComponent(nickname)}&friend=${da.uid}`)
  onReturn(editor, editor.reopenPage)
}
