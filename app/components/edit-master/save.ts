/** What happens when a form is saved, from the tap to the next page. */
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
import { rowsOf, zuvData } from '#app/common/request/request.ts'
import { hideLoading, loading, toast } from '#app/kit/dialogs.ts'
import { hideKeyboard } from '#app/kit/phone.ts'
import { idsOf } from '#app/common/record/columns.ts'
import type { Editor } from './editor.ts'
import { modeOf } from './modes.ts'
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

/**
 * The one road of what is on a form into the books, and on to what follows from that. Resolves the saved record, or
 * nothing: the form stays as it is until the record is known to be stored.
 */
export async function saveRecord(
  editor: Editor,
  back: unknown,
  record: Doc,
  isChecked = false,
): Promise<Doc | undefined> {
  const { fa } = editor
  if (editor.saving) return undefined
  if (editor.locked) return void toast(whyLocked(record))
  const stays = () => {
    offerSave(fa, true)
    da.byValue = ''
    return undefined
  }
  editor.saving = true
  offerSave(fa, false)
  // what is typed from now on would not be stored
  hideKeyboard()
  const cover = () => loading('正在更新...', leaver(editor))
  cover()
  try {
    if (!(await editor.settle(isChecked))) return stays()
    // what was said of the last fields has taken the sign's place
    if (!editor.left) cover()
    da.myif = 0
    record.nickname ||= da.userInfo.nickname
    const how = await store(editor, record)
    if (!how) return stays()
    delete record[RECORD_KEY]
    editor.loaded = deepCopy(record)
    editor.settled()
    editor.matchObj = { ...ownerOf(fa), _id: record._id }
    if (how === 'alone' && modeOf(fa.opid).asksApproval) void setAudit(fa, record).catch(() => {})
    const isOnlyDefault = await radioDefault(fa, record).then(
      () => true,
      () => false,
    )
    if (!isOnlyDefault) {
      toast('已保存，但原来的默认项没有取消，请再保存一次')
      return stays()
    }
    tellSaved(fa, record)
    const prints = how === 'with lines' && isChecked
    if (prints || back) offerSave(fa, true)
    if (prints) editor.tellPage(-1, 'navbar', { tbd: 'getPrinting' }, 'mainClick')
    else if (!back) editor.tellPage(-1, 'listEvent', record, idsOf(fa)[0])
    return record
  } catch {
    // the failed call has said what went wrong
    return stays()
  } finally {
    hideLoading()
    da.myif = 1
    editor.saving = editor.left = false
  }
}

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
