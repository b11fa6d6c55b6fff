/** The company in which the user works, and his staff record there. */
import { ANY_OWNER, type Doc, type Filter } from '#model/request.ts'
import { isId } from '#model/rights.ts'
import { currentJob, shiftsOf, withPositions } from '#model/staff.ts'
import { now } from '#model/clock.ts'
import { emit } from '#app/kit/bus.ts'
import { call, isSignInOf } from '#app/kit/cloud.ts'
import { later, type Life } from '#app/kit/life.ts'
import { getStorage, setStorage } from '#app/kit/storage.ts'
import type { PageHandle } from '#app/kit/PageHost.vue'
import type { PageData } from '#app/common/data/com.ts'
import { da, forgetCompany } from '#app/common/data/da.ts'
import { settings } from '#app/common/data/settings.ts'
import { rowsOf } from '#app/common/request/request.ts'

export const ACTIVE_COMPANY = 'activeGrInd'
const UNSET = '未配置'

/**
 * Returns each company once. Otherwise a stranger who enters the user as staff a thousand times could push the user's
 * real companies out of the answer.
 */
async function companiesAsStaff(quiet = false): Promise<string[]> {
  const query = {
    tbname: 'T_staff',
    M_action: 'ChaXunFLSUM' as const,
    matchObj: { name_fid: da.uid, state: '1', gid: ANY_OWNER },
    pushObj: { _id: '$gid' },
  }
  const rows = await rowsOf(query, { quiet, again: true })
  return rows.map((row) => String(row._id ?? '')).filter(isId)
}

export const companyFilter = async (staffIn?: string[]): Promise<Filter> => ({
  $or: [{ _id: { $in: staffIn ?? (await companiesAsStaff()) } }, { uid: da.uid }],
  uid: ANY_OWNER,
})

const isMain = (company: Doc) => String(company.main_bit) === '1'

function chooseCompany(companies: Doc[], staffIn: string[]) {
  const wanted = getStorage<string>(ACTIVE_COMPANY) || da.gid
  return (
    companies.find((one) => one._id === wanted) ??
    // a stranger may have added the user to the staff of a company, and marked that company as the main one
    companies.find((one) => isMain(one) && one.uid === da.uid) ??
    companies.find(isMain) ??
    companies.find((one) => staffIn.includes(one._id)) ??
    companies[0]
  )
}

async function companiesOf(staffIn: string[], quiet = false) {
  const query = { tbname: 'T_group', matchObj: await companyFilter(staffIn), projectObj: { vis_d: 0 } }
  return rowsOf(query, { quiet, again: true })
}

/** Under this key the phone keeps the id of a user who had no company at the last start. */
const WITHOUT_COMPANY = 'nowhere'

/** Until the server answers, this returns what was true at the last start: otherwise the page would jump later. */
export const hasNoCompany = () =>
  !da.share && (da.appOk ? !da.groups.length : isSignInOf(getStorage(WITHOUT_COMPANY) || '-'))

/** Loads the user's companies, and opens the one that he has chosen last, or else his main one. */
export async function getGroupInfo() {
  const staffIn = await companiesAsStaff()
  const companies = await companiesOf(staffIn)
  if (!companies.length && da.share) return
  da.groups = companies
  setStorage(WITHOUT_COMPANY, companies.length ? '' : da.uid)
  if (!companies.length) return showDemoCompany()
  await openCompany(chooseCompany(companies, staffIn)!)
}

/** Asks for the user's companies and position again: he may have been hired, dismissed or promoted meanwhile. */
export async function reloadCompanies(quiet = false) {
  const { uid, gid } = da
  if (!uid || da.share) return
  const companies = await companiesOf(await companiesAsStaff(quiet), quiet)
  if (uid !== da.uid || gid !== da.gid) return
  const active = companies.find((one) => one._id === gid)
  if (!active) return void ((companies.length || da.groups.length) && (await getGroupInfo()))
  Object.assign(da, { groups: companies, groupInfo: active })
  const isStaff = Boolean(await ownStaff(true))
  if (!isStaff && gid === da.gid) da.staffData = ''
}

async function openCompany(company: Doc) {
  enterCompany(company)
  emit('groupInfo', da.gid)
  later(5000, () => void defaultGroupData().catch(() => {}))
  await ownStaff()
}

/** Opens another company of the user. Returns false if he does not work there. */
export function goToCompany(_id: string | undefined): boolean {
  const company = da.groups.find((one) => one._id === _id)
  if (!company) return false
  if (da.gid === _id) return true
  // a restart of the app at this page finds the same company
  setStorage(ACTIVE_COMPANY, _id)
  openCompany(company).catch(() => {})
  return true
}

interface OpeningPage {
  fa: PageData
  $page: Pick<PageHandle, 'isFront'>
}

/** Goes to the company of a page's record. When the phone opens an old page again, a different company can be open. */
export async function goToCompanyOfRecord({ fa, $page }: OpeningPage, tbname: string, _id: string): Promise<boolean> {
  const otherCompanies = da.groups.map(({ _id }) => _id).filter((_id) => _id !== da.gid)
  if (da.share || !otherCompanies.length) return false
  const matchObj = { _id, gid: { $in: otherCompanies } }
  const [record] = await rowsOf({ tbname, matchObj, projectObj: { gid: 1 }, pageSize: 1 })
  if (!$page.isFront() || !goToCompany(record?.gid)) return false
  // otherwise the page would go back to its old company
  fa.gid = da.gid
  return true
}

/** Loads what a link shares, and enters the company of that link. Returns nothing if the link has expired. */
export async function loadShare(_id: string, life: Life): Promise<Doc | undefined> {
  const matchObj = { _id, endDate: { $gt: now() } }
  const [share] = await rowsOf({ tbname: 'T_share', matchObj, projectObj: { f_ids: 0 } })
  // a user who has closed the page meanwhile is in his own company again
  if (!share || life.ended) return undefined
  da.gid = share.gid
  return share
}

function enterCompany(company: Doc) {
  if (company._id !== da.gid) forgetCompany()
  da.groupInfo = company
  da.gid = company._id
  staff = undefined
}

async function showDemoCompany() {
  const [demo] = await rowsOf({ tbname: 'T_group', matchObj: { _id: settings.demoGroupId }, projectObj: { vis_d: 0 } })
  if (demo) enterCompany(demo)
}

let staff: { of: string; answer: Promise<unknown> } | undefined

/** Loads the user's staff record in the active company, once; with `anew` the server is asked again. */
export function ownStaff(anew = false): Promise<unknown> {
  const of = `${da.uid} ${da.gid}`
  if (anew || staff?.of !== of) {
    const answer = getStaffData({ name_fid: da.uid, gid: da.gid })
    const thisLoad = (staff = { of, answer })
    answer.catch(() => {
      if (staff === thisLoad) staff = undefined
    })
  }
  return staff.answer
}

/** Loads staff records with position, wage and shifts. The one that `currentJob` finds is stored as the user's own. */
export async function getStaffData(filter: Filter = { gid: da.gid }, _label = ''): Promise<Doc[] | false> {
  const gid = da.gid
  const rows = await rowsOf({ tbname: 'T_staff', matchObj: filter, ...withPositions }, { again: true })
  await addShifts(rows, gid)
  // the user has gone to another company meanwhile, where these rights do not count
  if (!rows.length || gid !== da.gid) return rows.length ? rows : false
  const ownRecord = currentJob(rows)!
  ownRecord.attendance = ownRecord.att_fid ? ownRecord.att_fid.map((shift: Doc) => shift.name).join(',') : UNSET
  ownRecord.wage = ownRecord.wage_fid?.name ?? UNSET
  da.staffData = ownRecord
  emit('staffData', da.staffData)
  return rows
}

async function addShifts(rows: Doc[], gid: string) {
  const wanted = [...new Set(rows.flatMap(shiftsOf))]
  if (!wanted.length) return
  const query = { tbname: 'T_attClass', matchObj: { _id: { $in: wanted }, gid }, projectObj: { p_ids: 0 } }
  const shifts = await rowsOf(query, { again: true })
  for (const row of rows) {
    if (!shiftsOf(row).length) continue
    const ownShifts = shifts.filter(({ _id }) => shiftsOf(row).includes(_id))
    row.att_fid = ownShifts.length ? ownShifts : false
  }
}

/** Asks the server to refill the tables with which a company starts, if all their rows have been deleted. */
const defaultGroupData = async () => da.gid && !da.share && call('defaultGroupData', { gid: da.gid })
