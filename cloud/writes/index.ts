/** Carries out a write if the user has the right to do so. Some tables have functions of their own for this. */
import type { Datar, ZsgcData } from '#model/request.ts'
import { policyOf } from '#cloud/access/index.ts'
import { changeAccount } from '#cloud/account/record.ts'
import { ACCOUNTS } from '#cloud/account/session.ts'
import { addFriends, changeFriends, removeFriends, removeMessages } from '#cloud/chat/friends.ts'
import { foundCompany } from '#cloud/start/company.ts'
import { Refusal } from '#cloud/store/index.ts'
import { refuseUnlessAllowed } from './admission.ts'
import { refuseOutdatedAnswer, reopenRequests } from './approval.ts'
import { changeOnce } from './lost-answers.ts'
import { guardsFor } from './guards.ts'
import { refuseInUse } from './in-use.ts'
import { saveHelp } from './help.ts'
import { shareholdings } from './shareholdings.ts'
import { ordinaryWrites } from './ordinary.ts'
import { refuseOwnRights, refuseOwnPromotion } from './promotion.ts'
import { withPresentNumbers, withoutStoredPunches } from './punches.ts'
import { changeRights } from './rights.ts'
import { share } from './share.ts'
import { keepPunches, refuseIfPunched } from './staff.ts'
import type { Caller } from '#cloud/caller/caller.ts'
import { wrap, type Write, type WriteAction, type Writer, type Writers } from '#cloud/caller/writer.ts'

const ignore: Writer = async () => ({ updated: 0 })
/** The server fills `T_config` when it starts. Writes of apps to this table are ignored, without an error. */
const onlyServerWrites: Writers = { TianJia: ignore, XiuGai: ignore, ShanChu: ignore, MoRen: ignore }

/** A user has one account: there is no other one to make the default. */
const refuseDefault: Writer = async () => {
  throw new Refusal('权限不足')
}

/**
 * Some tables have functions of their own for some writes.
 * TianJia adds a record, XiuGai changes it, ShanChu deletes it, and MoRen makes it the default.
 */
const differences: Record<string, Writers> = {
  [ACCOUNTS]: { XiuGai: changeAccount, MoRen: refuseDefault },
  T_attData: { TianJia: wrap(withPresentNumbers, withoutStoredPunches), XiuGai: withPresentNumbers },
  T_audit: { XiuGai: refuseOutdatedAnswer },
  T_config: onlyServerWrites,
  T_friend: { TianJia: addFriends, XiuGai: changeFriends, ShanChu: removeFriends },
  T_friendLog: { ShanChu: removeMessages },
  T_group: { TianJia: foundCompany },
  T_helpInfo: { TianJia: saveHelp, XiuGai: saveHelp },
  T_position: { XiuGai: wrap(refuseOwnRights, changeRights) },
  T_share: { TianJia: share },
  T_staff: {
    TianJia: refuseOwnPromotion,
    XiuGai: wrap(refuseOwnPromotion, keepPunches),
    ShanChu: wrap(refuseOwnPromotion, refuseIfPunched),
  },
  T_stock: shareholdings,
}

/** These check the right themselves. The usual check would refuse users who restore a closed account, for example. */
const selfChecking = new Set<Writer | undefined>([changeAccount, ignore, refuseDefault, saveHelp])

const ownWriter = ({ tbname, M_action }: Datar, own = differences) => own[tbname]?.[M_action as WriteAction]

export function refuseSignedOut({ uid }: Caller, datar: Datar) {
  if (!uid && !selfChecking.has(ownWriter(datar))) throw new Refusal('请先登陆!!!', 401)
}

/** Runs a write in its transaction. A table's own writer calls the guards, which keep stocks and debts right. */
export async function writeAs(write: Write, own = differences): Promise<ZsgcData> {
  const { tbname, M_action } = write.datar
  const action = M_action as WriteAction
  const policy = policyOf(tbname)
  const writeAsUsual: Step = (one) => {
    if (!one.me.uid) throw new Refusal('请先登陆!!!', 401)
    return ordinaryWrites[action](policy, one)
  }
  const tableWriter = ownWriter(write.datar, own)
  if (!selfChecking.has(tableWriter)) await refuseUnlessAllowed(policy, write)
  if (action === 'ShanChu') await refuseInUse(write)
  const guardedWrite = wrapStep(guardsFor(tbname)?.[action], writeAsUsual)
  const withTableWriter = wrapStep(tableWriter, guardedWrite)
  return wrapStep(action === 'XiuGai' ? wrap(changeOnce, reopenRequests) : undefined, withTableWriter)(write)
}

type Step = (write: Write) => Promise<ZsgcData>

const wrapStep = (outer: Writer | undefined, inner: Step): Step => (outer ? (write) => outer(write, inner) : inner)
