/** Every write of a table: it asks `access` for the right to it, and does what belongs to it besides. */
import type { Datar, ZsgcData } from '#model/request.ts'
import { policyOf } from '#cloud/access/index.ts'
import { changeAccount } from '#cloud/account/record.ts'
import { ACCOUNTS } from '#cloud/account/session.ts'
import { addFriends, changeFriends, removeFriends, removeItems } from '#cloud/chat/friends.ts'
import { foundCompany } from '#cloud/start/company.ts'
import { Refusal } from '#cloud/store/index.ts'
import { admit } from './admitted.ts'
import { asksAgain } from './approval.ts'
import { once } from './asked.ts'
import { writesBesidePosting } from './books.ts'
import { refuseHeld } from './held.ts'
import { saveHelp } from './help.ts'
import { holdings } from './holdings.ts'
import { ordinaryWrites } from './ordinary.ts'
import { empowersOthers, promotesOthers } from './promotion.ts'
import { numberOfToday, withoutKnown } from './punches.ts'
import { changeRights } from './rights.ts'
import { share } from './share.ts'
import { takePunchesAlong, unlessPunched } from './staff.ts'
import type { Caller } from '#cloud/caller/caller.ts'
import { wrap, type Write, type WriteAction, type Writer, type Writers } from '#cloud/caller/writer.ts'

const ignore: Writer = async () => ({ updated: 0 })
/** Apps write here as a matter of course: for them it is no failure that the server knows better. */
const ignored: Writers = { TianJia: ignore, XiuGai: ignore, ShanChu: ignore, MoRen: ignore }

/** There is one account, and nothing to choose among. */
const refuse: Writer = async () => {
  throw new Refusal('权限不足')
}

/** Writes that do more than store what is sent, or something else. */
const differences: Record<string, Writers> = {
  [ACCOUNTS]: { XiuGai: changeAccount, MoRen: refuse },
  T_attData: { TianJia: wrap(numberOfToday, withoutKnown), XiuGai: numberOfToday },
  T_config: ignored,
  T_friend: { TianJia: addFriends, XiuGai: changeFriends, ShanChu: removeFriends },
  T_friendLog: { ShanChu: removeItems },
  T_group: { TianJia: foundCompany },
  T_helpInfo: { TianJia: saveHelp, XiuGai: saveHelp },
  T_position: { XiuGai: wrap(empowersOthers, changeRights) },
  T_share: { TianJia: share },
  T_staff: {
    TianJia: promotesOthers,
    XiuGai: wrap(promotesOthers, takePunchesAlong),
    ShanChu: wrap(promotesOthers, unlessPunched),
  },
  T_stock: holdings,
}

/** They say themselves who may: an account is also brought back by somebody who is signed in to none. */
const judges = new Set<Writer | undefined>([changeAccount, ignore, refuse, saveHelp])

const ownWriter = ({ tbname, M_action }: Datar, own = differences) => own[tbname]?.[M_action as WriteAction]

export function refuseStranger({ uid }: Caller, datar: Datar) {
  if (!uid && !judges.has(ownWriter(datar))) throw new Refusal('请先登陆!!!', 401)
}

/**
 * Runs a write inside the transaction that it brings. What a table does of its own stands around what keeps the books
 * right, never in its place.
 */
export async function writeAs(write: Write, own = differences): Promise<ZsgcData> {
  const { tbname, M_action } = write.datar
  const action = M_action as WriteAction
  const policy = policyOf(tbname)
  const ordinarily: Step = (one) => {
    if (!one.me.uid) throw new Refusal('请先登陆!!!', 401)
    return ordinaryWrites[action](policy, one)
  }
  const mine = ownWriter(write.datar, own)
  if (!judges.has(mine)) await admit(policy, write)
  if (action === 'ShanChu') await refuseHeld(write)
  const guarded = around(ordinarily, writesBesidePosting(tbname)?.[action])
  const whole = around(guarded, mine)
  return around(whole, action === 'XiuGai' ? wrap(once, asksAgain) : undefined)(write)
}

type Step = (write: Write) => Promise<ZsgcData>

const around = (inner: Step, outer?: Writer): Step => (outer ? (write) => outer(write, inner) : inner)
