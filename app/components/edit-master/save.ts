/** Storing a record without lines, and the request that somebody approves it. */
import { companyOf, ownerOf } from '#app/common/data/owner.ts'
import { toNumber } from '#model/amount.ts'
import { now } from '#model/clock.ts'
import { hasQuantities } from '#model/posting.ts'
import { RECORD_KEY } from '#model/request.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { deepCopy } from '#app/common/data/copy.ts'
import { da } from '#app/common/data/da.ts'
import { radioDefault } from '#app/common/page/columns.ts'
import { whyLocked } from '#app/common/record/used.ts'
import { tellNumbers } from '#app/common/record/renumbered.ts'
import { rowsOf, zuvData } from '#app/common/request/request.ts'
import { hideLoading, loading, toast } from '#app/kit/dialogs.ts'
import { columnsOf, idsOf } from '#app/common/record/columns.ts'
import type { Editor } from './editor.ts'
import { modeOf } from './modes.ts'
import { tellMissing } from './missing.ts'
import { leaver, store } from './storing.ts'

/** A delivery may be entered before its goods, and goods before they are counted: whoever has forgotten it hears it. */
export function tellSaved({ detail, quote }: PageData, { detail: lines }: Doc) {
  toast('操作已完成！')
  if (detail?.symbols && quote?.cardNumBoxshow && !lines?.length) toast('没有商品')
  if (!Array.isArray(lines) || !hasQuantities(detail?.tb_options?.columns ?? [])) return
  const uncounted = lines.flatMap(({ quantity }, at) => (toNumber(quantity) ? [] : at + 1))
  if (uncounted.length) toast(`第${uncounted.join('、')}项没有数量`)
}

const offerSave = (fa: PageData, offered: boolean) => {
  if (fa.tool.save) fa.tool.save.check = offered
}

/** Resolves the saved record, or nothing. The form stays as it is until the record is known to be stored. */
export async function saveRecord(editor: Editor, back: unknown, record: Doc): Promise<Doc | undefined> {
  const { fa } = editor
  const stays = () => {
    offerSave(fa, true)
    da.byValue = ''
    return undefined
  }
  if (editor.saving) return
  if (editor.locked) return (toast(whyLocked(record)), undefined)
  if (!isNamed(record[idsOf(fa)[0]!])) {
    tellMissing(editor)
    return stays()
  }

  editor.saving = true
  offerSave(fa, false)
  const cover = () => loading('正在更新...', leaver(editor))
  cover()
  try {
    if (!(await editor.settle())) return stays()
    // what was said of the last fields has taken the sign's place, and what is typed from now on would not be stored
    if (!editor.left) cover()
    da.myif = 0
    record.nickname ||= da.userInfo.nickname
    const answer = await store(editor, record)
    if (!answer) {
      toast(`记录未保存！${answer ?? ''}`)
      return stays()
    }
    const _id = answer.id ?? record._id
    const [numbers] = answer.data ?? []
    if (numbers) {
      const shown = { ...record }
      Object.assign(record, numbers)
      await tellNumbers(columnsOf(fa), shown, numbers)
    }
    delete record[RECORD_KEY]
    record._id = _id
    editor.loaded = deepCopy(record)
    editor.settled()
    editor.matchObj = { ...ownerOf(fa), _id }
    if (modeOf(fa.opid).asksApproval) void setAudit(fa, record).catch(() => {})
    const isOnlyDefault = await radioDefault(fa, record).then(
      () => true,
      () => false,
    )
    if (!isOnlyDefault) {
      toast('已保存，但原来的默认项没有取消，请再保存一次')
      return stays()
    }
    tellSaved(fa, record)
    if (back) offerSave(fa, true)
    else editor.tellPage(-1, 'listEvent', record, idsOf(fa)[0])
    return record
  } catch {
    // the failed call has said what went wrong
    stays()
  } finally {
    hideLoading()
    da.myif = 1
    editor.saving = editor.left = false
  }
}

/** Spreadsheets give a number where somebody has called his goods 304. */
const isNamed = (value: unknown) =>
  typeof value === 'number' ? value !== 0 : (typeof value === 'string' || Array.isArray(value)) && value.length > 0

/** Asks the user's superiors and the company's owner; a record that is saved again has one request, open again. */
export async function setAudit(fa: PageData, record: Doc) {
  const position = da.staffData && da.staffData.position_fid
  if (!record._id || !position) return
  const { uid } = da
  const gid = companyOf(fa)
  const superiors = position.supervisorName
    ? await rowsOf({
        tbname: 'T_staff',
        matchObj: { position: position.supervisorName, gid },
        projectObj: { name: 1 },
        pageSize: 20,
      })
    : []
  const request = {
    productId: record._id,
    tbname: fa.tbname,
    type: fa.tb_options!.tbname,
    ...Object.fromEntries(['startDate', 'staff', 'images', 'files', 'remark'].map((field) => [field, ''])),
    register_date: now(),
    up_time: now(),
    boss_ids: [...superiors.map((one) => one._id), da.groupInfo && da.groupInfo.uid].filter(Boolean),
    uid,
    gid,
  }
  const [known] = await rowsOf({
    tbname: 'T_audit',
    matchObj: { productId: record._id, uid: { $ne: 1 } },
    projectObj: { productId: 1, audit: 1 },
    pageSize: 20,
  })
  await zuvData({
    datar: known
      ? {
          tbname: 'T_audit',
          M_action: 'XiuGai',
          matchObj: { _id: known._id, gid },
          contentObj: { ...request, audit: '' },
        }
      : { tbname: 'T_audit', M_action: 'TianJia', contentObj: request },
  })
}
