/** Leave, a loan or a claim waits for somebody's yes: he has to hear of it. */
import { now } from '#model/clock.ts'
import { RECORD_KEY, type Datar, type Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { companyOf } from '#app/common/data/owner.ts'
import { columnsOf } from '#app/common/record/columns.ts'
import { rowsOf, zuvData } from '#app/common/request/request.ts'
import { modal, waitFor } from '#app/kit/dialogs.ts'
import { modeOf } from './modes.ts'

/** What somebody asks his company for himself waits for its yes, whichever page he has come by; a claim's lines do not. */
export const asksApproval = (fa: PageData, { detail }: Doc) =>
  modeOf(fa.opid).beginsOwn && columnsOf(fa).some(({ isWriter }) => isWriter) && !detail?.length

/** A request of which nobody has heard is answered by nobody: whoever asks has to know. */
export async function askApproval(fa: PageData, record: Doc): Promise<unknown> {
  const ask = () => setAudit(fa, record)
  // a single request gets lost now and then, or its answer
  return ask()
    .catch(ask)
    .catch(async () => {
      const content = `${fa.tb_options!.tbname}已保存，但审核人可能还没有收到申请`
      const isAgain = await modal({ title: '提示', content, confirmText: '重新发送', cancelText: '不发送' })
      return isAgain && waitFor(askApproval(fa, record))
    })
}

/** Asks the user's superiors and the company's owner; a record that is saved again has one request, open again. */
export async function setAudit(fa: PageData, record: Doc) {
  const position = da.staffData && da.staffData.position_fid
  if (!record._id || !position) return
  const { uid } = da
  const gid = companyOf(fa)
  const superiors = position.supervisorName
    ? await found({ tbname: 'T_staff', matchObj: { position: position.supervisorName, gid }, projectObj: { name: 1 } })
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
  const [known] = await found({
    tbname: 'T_audit',
    matchObj: { productId: record._id, uid: { $ne: 1 } },
    projectObj: { productId: 1, audit: 1 },
  })
  await zuvData({
    quiet: true,
    datar: known
      ? {
          tbname: 'T_audit',
          M_action: 'XiuGai',
          matchObj: { _id: known._id, gid },
          contentObj: { ...request, audit: '' },
        }
      : { tbname: 'T_audit', M_action: 'TianJia', contentObj: { ...request, [RECORD_KEY]: record._id } },
  })
}

const found = (query: Partial<Datar> & { tbname: string }) => rowsOf({ ...query, pageSize: 20 }, true, true)
