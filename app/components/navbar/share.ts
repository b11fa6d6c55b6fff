/**
 * The user shares records by a poster with a QR code. For a week, visitors who scan the code can open the records.
 * Visitors see sums, such as debts, as they were when the user made the poster.
 */
import { now } from '#model/clock.ts'
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { companyOf } from '#app/common/data/owner.ts'
import { settings } from '#app/common/data/settings.ts'
import { sharedFields, sharedPart } from '#app/tables.ts'
import { zuvData } from '#app/common/request/request.ts'
import { headlineOf, showsSums } from '#app/common/paper/sums.ts'
import { signature } from '#app/common/paper/outsiders.ts'
import { toast, waitFor } from '#app/kit/dialogs.ts'
import { nameUnlessSample } from '#app/words/firm-names.ts'
import { fullAddress } from '#app/kit/files.ts'
import type { PageHandle } from '#app/kit/PageHost.vue'
import { wordsFor } from './share-words.ts'

/**
 * In milliseconds, like the time from `now()` to which it is added.
 */
const WEEK = 7 * 24 * 3600_000
const LONGEST_NAME_ON_POSTER = 13

interface Bar {
  $refs: Record<string, any>
  $page: PageHandle
}

/**
 * The steps depend on each other: the placard is filled with an empty `codeUrl`, the share is
 * stored, its id completes the link, and only then does the popup open.
 */
export async function share1(this: Bar, records: Doc | Doc[], fa: PageData) {
  // a list can show another table than that of its page
  const tbname: string = (fa.zuvEvt1 && fa.zuvEvt1.datar.tbname) || fa.tbname
  // `flat` lets a single record and a list take the same path. The tick `check` is dropped, and
  // `sharedPart` gets the table that is really shown, not always that of the page.
  const rows = [records].flat().map(({ check: _isTicked, ...row }) => sharedPart(tbname, row))
  const isList = Array.isArray(records)
  const { username, images } = da.userInfo
  const { fullname, groupname = '' } = da.groupInfo || {}
  const fullName = nameUnlessSample(fullname)
  // A full name of up to 13 characters goes on the poster; a longer or missing one gives way to
  // the short `groupname`.
  const groupName = fullName && fullName.length <= LONGEST_NAME_ON_POSTER ? fullName : groupname
  da.placard = {
    backgroundImage: settings.posterBackground,
    ...wordsFor(isList ? rows : rows[0]!, { ...fa.tb_options!, tbname: headlineOf(fa) }, showsSums(fa)),
    nickName: signature(),
    userName: username ?? '',
    groupName,
    headImage: images ?? '',
    codeUrl: '',
  }
  // Most of the record only names the data by `dataIds`. Where sums are shown, the rows themselves
  // are stored as well, already reduced by `sharedPart`, so later payments do not change what the
  // link holds.
  const contentObj = {
    nickname: da.placard.nickName,
    groupname: groupName,
    type: isList ? 'List' : 'Edit',
    tbname,
    dataIds: rows.map(({ _id }) => _id),
    ...(showsSums(fa) && { rows }),
    endDate: now() + WEEK,
    lookCount: 0,
    register_date: now(),
    up_time: now(),
    uid: da.uid,
    gid: companyOf(fa),
  }
  const stored = zuvData({ datar: { tbname: 'T_share', M_action: 'TianJia', contentObj } })
  const share = await waitFor(stored).catch(() => undefined)
  // Without an id there is no link to encode, so the popup stays closed.
  if (!share?.id) return
  da.placard.codeUrl = linkTo(this.$page.route, share.id)
  await this.$refs.sharepopup.shareFc()
  const isShared = sharedFields(tbname)
  // Slots without a `colname` show no field, so they are not reported as withheld.
  const withheldColumns = fa.tb_options!.listMode.filter(({ colname }) => colname && !isShared(colname))
  if (withheldColumns.length) toast(`对方看不到${withheldColumns.map(({ cnColName }) => cnColName).join('、')}`)
}

/**
 * Slashes at the end of the base are cut, since the template adds its own before the hash.
 */
const linkTo = (route: string, id: string) =>
  `${(settings.shareLinkBase || fullAddress('/')).replace(/\/+$/, '')}/#/${route}?shareId=${id}`
