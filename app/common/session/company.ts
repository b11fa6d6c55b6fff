/** Which company the user works in, and who the user is there. */
import type { Doc, Filter } from '#model/request.ts'
import { shiftsOf, withPositions } from '#model/staff.ts'
import { emit } from '#app/kit/bus.ts'
import { call, isSignInOf } from '#app/kit/cloud.ts'
import { later } from '#app/kit/life.ts'
import { getStorage, setStorage } from '#app/kit/storage.ts'
import type { PageHandle } from '#app/kit/PageHost.vue'
import type { PageData } from '#app/common/data/com.ts'
import { da, forgetCompany } from '#app/common/data/da.ts'
import { settings } from '#app/common/data/settings.ts'
import { rowsOf } from '#app/common/request/request.ts'

export const ACTIVE_COMPANY = 'activeGrInd'
const UNSET = '未配置'

/**
 * The companies in which the user is active staff; references marked as deleted are none. Each comes once: anybody can
 * put him on the staff of a company of his own, and so often that no other would be among the newest.
 */
async function memberships(quiet = false): Promise<string[]> {
  const query = {
    tbname: 'T_staff',
    M_action: 'ChaXunFLSUM' as const,
    matchObj: { name_fid: da.uid, state: '1', gid: { $ne: 1 } },
    pushObj: { _id: '$gid' },
  }
  const rows = await rowsOf(query, quiet, true)
  return rows.map((row) => String(row._id ?? '')).filter((gid) => gid && !gid.includes('del_'))
}

/** The companies the user may work in: where he is active staff, and those he created. */
export const companyFilter = async (staffIn?: string[]): Promise<Filter> => ({
  $or: [{ _id: { $in: staffIn ?? (await memberships()) } }, { uid: da.uid }],
  uid: { $ne: 1 },
})

export const isMain = (company: Doc) => String(company.main_bit) === '1'

/** The one chosen last, else the main one, else the first where the user is staff, else the first. */
function choose(companies: Doc[], staffIn: string[]) {
  const wanted = getStorage<string>(ACTIVE_COMPANY) || da.gid
  return (
    companies.find((one) => one._id === wanted) ??
    // anybody who puts him on his staff may call his own company the main one
    companies.find((one) => isMain(one) && one.uid === da.uid) ??
    companies.find(isMain) ??
    companies.find((one) => staffIn.includes(one._id)) ??
    companies[0]
  )
}

async function companiesOf(staffIn: string[], quiet = false) {
  const query = { tbname: 'T_group', matchObj: await companyFilter(staffIn), projectObj: { vis_d: 0 } }
  return rowsOf(query, quiet, true)
}

/** Who had no company at the last start. */
const NOWHERE = 'nowhere'

/** Whether the user has no company. Until somebody can be asked it is as it was, so that pages find their room. */
export const isNowhere = () => !da.share && (da.appOk ? !da.groups.length : isSignInOf(getStorage(NOWHERE) || '-'))

export async function getGroupInfo() {
  const staffIn = await memberships()
  const companies = await companiesOf(staffIn)
  if (!companies.length && da.share) return
  da.groups = companies
  setStorage(NOWHERE, companies.length ? '' : da.uid)
  if (!companies.length) return showDemoCompany()
  await open(choose(companies, staffIn)!)
}

/** Somebody may have been taken on while he waited, or have got another position: he goes on where he is, if he may. */
export async function askAnew(quiet = false) {
  const { uid, gid } = da
  if (!uid || da.share) return
  const companies = await companiesOf(await memberships(quiet), quiet)
  if (uid !== da.uid || gid !== da.gid) return
  const active = companies.find((one) => one._id === gid)
  if (!active) return void ((companies.length || da.groups.length) && (await getGroupInfo()))
  Object.assign(da, { groups: companies, groupInfo: active })
  if (!(await ownStaff(true)) && gid === da.gid) da.staffData = ''
}

async function open(company: Doc) {
  enter(company)
  emit('groupInfo', da.gid)
  later(5000, () => void defaultGroupData().catch(() => {}))
  await ownStaff()
}

/** Goes on in the company that an address names. False when it names none in which the user works. */
export function workIn(_id: string | undefined): boolean {
  const company = da.groups.find((one) => one._id === _id)
  if (!company) return false
  if (da.gid === _id) return true
  // an app that is started anew at this page finds itself in the same company
  setStorage(ACTIVE_COMPANY, _id)
  open(company).catch(() => {})
  return true
}

interface Begun {
  fa: PageData
  $page: Pick<PageHandle, 'isFront'>
}

/**
 * Another window may have gone on in another company, and this one was started anew there: the record that its page's
 * address names says where its user was. Only that one: records that refer to it anybody can write. False when it is in
 * none of his other companies, or when he has left the page.
 */
export async function workWhere({ fa, $page }: Begun, tbname: string, _id: string): Promise<boolean> {
  const others = da.groups.map(({ _id }) => _id).filter((_id) => _id !== da.gid)
  if (da.share || !others.length) return false
  const matchObj = { _id, gid: { $in: others } }
  const [record] = await rowsOf({ tbname, matchObj, projectObj: { gid: 1 }, pageSize: 1 })
  if (!$page.isFront() || !workIn(record?.gid)) return false
  // or the page in front would lead back
  fa.gid = da.gid
  return true
}

function enter(company: Doc) {
  if (company._id !== da.gid) forgetCompany()
  da.groupInfo = company
  da.gid = company._id
  staff = undefined
}

/** Pages that show it say that it is an example, and how to come to a company of one's own. */
async function showDemoCompany() {
  const [demo] = await rowsOf({ tbname: 'T_group', matchObj: { _id: settings.demoGroupId }, projectObj: { vis_d: 0 } })
  if (demo) enter(demo)
}

let staff: { of: string; answer: Promise<unknown> } | undefined

/**
 * Loads the user's own staff record in the active company. That there is none is an answer too, and asked again only
 * where it matters (`anew`).
 */
export function ownStaff(anew = false): Promise<unknown> {
  const of = `${da.uid} ${da.gid}`
  if (anew || staff?.of !== of) {
    const answer = getStaffData({ name_fid: da.uid, gid: da.gid })
    const asked = (staff = { of, answer })
    answer.catch(() => {
      if (staff === asked) staff = undefined
    })
  }
  return staff.answer
}

/** Staff records with position, wage and shifts; the first one becomes the user's own. */
export async function getStaffData(filter: Filter = { gid: da.gid }, _label = ''): Promise<Doc[] | false> {
  const gid = da.gid
  const rows = await rowsOf({ tbname: 'T_staff', matchObj: filter, ...withPositions }, false, true)
  await addShifts(rows, gid)
  // an answer that was overtaken by a switch of the company would lend its rights to the wrong one
  if (!rows.length || gid !== da.gid) return rows.length ? rows : false
  const [own] = rows as [Doc]
  own.attendance = own.att_fid ? own.att_fid.map((shift: Doc) => shift.name).join(',') : UNSET
  own.wage = own.wage_fid?.name ?? UNSET
  da.staffData = own
  emit('staffData', da.staffData)
  return rows
}

/** One request for the shifts of all, however many staff there are. */
async function addShifts(rows: Doc[], gid: string) {
  const wanted = [...new Set(rows.flatMap(shiftsOf))]
  if (!wanted.length) return
  const query = { tbname: 'T_attClass', matchObj: { _id: { $in: wanted }, gid }, projectObj: { p_ids: 0 } }
  const shifts = await rowsOf(query, false, true)
  for (const row of rows) {
    if (!shiftsOf(row).length) continue
    const own = shifts.filter(({ _id }) => shiftsOf(row).includes(_id))
    row.att_fid = own.length ? own : false
  }
}

/** Tables that a company starts with, and that somebody has emptied since, get their first rows again. */
const defaultGroupData = async () => da.gid && !da.share && call('defaultGroupData', { gid: da.gid })
