/** Whoever asks his company for something is among its staff. Its founder, too, has to enter himself first. */
import { da } from '#app/common/data/da.ts'
import { ownRights } from '#app/common/page/rights.ts'
import { href } from '#app/common/request/request.ts'
import { whenFront } from './checks.ts'
import type { Editor } from './editor.ts'

const STAFF = '/pages/tabbar/tabbar-5/group/personnel/staff/Edit'

/** Says why there is no form for him, and shows who may add staff the way to one. */
export function lacksStaff(editor: Editor): string {
  if (!ownRights('T_staff').add) return '您还没有员工资料，不能申请。请联系管理员添加'
  editor.wayOn = () => enterHimself(editor)
  return '您还没有员工资料，添加后即可申请'
}

/** The new record knows the user behind it, as a friend's does who is taken on. */
function enterHimself(editor: Editor) {
  const { nickname } = da.userInfo
  da.tempData = { nickname, nickname_fid: da.uid, tbname: 'T_friend' }
  void href(`${STAFF}?id=${da.gid}&back=1&str=${encodeURIComponent(nickname)}&friend=${da.uid}`)
  whenFront(editor, editor.again)
}
