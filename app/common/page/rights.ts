/** What the user may do on a page, and which tools its bar offers. */
import { ownerOf } from '../data/owner.ts'
import { ALL_RIGHTS, decidersOf, LOOK_ONLY, positionNames, rightsOf } from '#model/rights.ts'
import type { RightsEntry } from '#model/rights.ts'
import type { Doc, Filter } from '#model/request.ts'
import type { Column, Rights } from '#model/table.ts'
import { closedFields, ownerOfLines, placeOf, placesOf, sharedFields } from '#app/tables.ts'
import { toast } from '#app/kit/dialogs.ts'
import type { PageData, Tool } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { settings } from '#app/common/data/settings.ts'
import { ownStaff } from '#app/common/session/company.ts'
import { rowsOf } from '#app/common/request/request.ts'

export const isCreator = () => Boolean(da.groupInfo && da.uid && da.groupInfo.uid === da.uid)

export const isAdministrator = () => Boolean(da.uid) && da.uid === settings.adminUid

/** Whether he is one of all those who may be behind the trial account. */
export const isOnTrial = () => Boolean(da.uid) && da.userInfo.username === settings.demoUsername

/** What the user's position may do in the active company; nothing while nobody has chosen rights for it. */
export const ownMatrix = (): RightsEntry[] | undefined => {
  const matrix = da.staffData && da.staffData.position_fid?.permission
  return Array.isArray(matrix) ? matrix : undefined
}

/** What the user may do with a table of the active company, whichever page he is on. */
export function ownRights(tbname: string, deciders = decidersFor(tbname)) {
  const rights = rightsOf({ isCreator: isCreator(), matrix: ownMatrix() }, tbname, placeOf(tbname)?.data)
  // everybody may found a company, whatever he may do in the active one
  if (deciders === 'founder') return { ...rights, add: true, configured: true }
  if (deciders !== 'members') return rights
  return { ...(isCreator() || da.staffData ? ALL_RIGHTS : LOOK_ONLY), configured: true }
}

const decidersFor = (tbname = '') => decidersOf(placeOf(tbname)?.data ?? {})

/**
 * Of the tables in which positions decide, the menus show those that the position names, and no others; a single entry
 * decides for all of them but those that are closed.
 */
export function isShown(matrix: RightsEntry[] | '' | undefined, tbname?: string) {
  if (decidersFor(tbname) !== 'position') return true
  const entries = matrix || [{ tbname: '', permission: LOOK_ONLY }]
  const isClosed = Boolean(tbname && placeOf(tbname)?.data.closed)
  const decides = entries.length === 1 && !isClosed ? entries[0] : entries.find((one) => one.tbname === tbname)
  return isCreator() || Boolean(decides?.permission.look)
}

/**
 * Whether the back end keeps the field to those whose position names its table, or another one that needs it: it is left
 * out then, since an empty one would be a wrong answer. Of his own record the user is told all.
 */
export function isUntold({ tbname }: Pick<PageData, 'tbname'>, { id }: Column, record: Doc = {}): boolean {
  const closed = closedFields(tbname).find(({ fields }) => fields.includes(id))
  if (!closed) return false
  const place = placeOf(tbname)
  const decides = (place && ownerOfLines(place)?.data.tbname) ?? tbname
  const own = { isCreator: isCreator(), matrix: ownMatrix() }
  if ([decides, ...closed.others].some((one) => positionNames(own, one))) return false
  return [record[id]].flat().every((value) => !value)
}

/** Whether there is such a table for the user: a closed one is not even named to others. */
export const isThere = (tbname = '') => !placeOf(tbname)?.data.closed || ownRights(tbname).look

/** Whether sums of the whole company are the user's to see. */
export const mayLook = (tbname: string) => isShown(ownMatrix(), tbname)

/** What the user's position says in a company that need not be the active one. */
export async function rightsIn(gid: string, tbname: string): Promise<Rights> {
  const [own] = await rowsOf({
    tbname: 'T_staff',
    matchObj: { name_fid: da.uid, gid, state: '1' },
    lookupObj: { from: 'T_position', localField: 'position_fid', foreignField: '_id', as: 'quote' },
    projectObj: { quote: 1 },
  })
  return rightsOf({ isCreator: false, matrix: own?.quote[0]?.permission }, tbname, placeOf(tbname)?.data)
}

type Switches = Record<string, boolean>
interface Kind {
  tools: (saved: boolean) => Switches
  rightIcon: string
}

const none = { selectDelete: false, allDelete: false }

/** By the last part of the page's route; pages of other kinds keep their tools. */
const kinds: Record<string, Kind> = {
  List: { tools: () => ({ ...none, excelout: true, save: false, print: false, share: true }), rightIcon: 'search' },
  Edit: {
    tools: (saved) => ({ ...none, save: true, print: saved, share: saved, ...(saved && { excelout: true }) }),
    rightIcon: '',
  },
  Table: {
    tools: (saved) => ({ ...none, excelout: true, save: true, print: saved, share: saved }),
    rightIcon: 'gear-filled',
  },
}

const lookTool = (): Record<string, Tool> => ({
  excelout: { comm: 'excelout', img: 'excelout.png', cnName: '导出Excel', check: true },
})
/** The one tool of pages that hand something on. */
export const confirmTool = (check = true): Record<string, Tool> => ({
  save: { comm: 'save', img: 'save.png', cnName: '确定', check },
})

/** Lines have the rights of the table whose lines they are; where several share one for theirs, the page's place tells. */
export function decidingTable({ tbname }: PageData, route: string) {
  const here = route.slice(0, route.lastIndexOf('/'))
  const place = placesOf(tbname).find((one) => one.route === here) ?? placeOf(tbname)
  return (place && ownerOfLines(place)?.data.tbname) ?? tbname
}

/** What people write to those who run the app, and about themselves, is the administrator's to read and to delete. */
export const readsAll = (fa: PageData) => decidersOf(fa) === 'writer' && isAdministrator()

/** One record, or several, of its owner; some tables belong to nobody in this sense, and visitors own nothing. */
export const recordFilter = (fa: PageData, _id: string | Filter): Filter =>
  fa.foundById || da.share || readsAll(fa) ? { _id } : { _id, ...ownerOf(fa) }

/** Sets rights, tools and icons in the data of a page, of the one in front if no other is named. Callers need not wait. */
export async function setPermission(fa: PageData, route = da.routes.at(-1) ?? '') {
  const deciders = decidersOf(fa)
  if (deciders === 'owner' || deciders === 'writer' || deciders === 'administrator') {
    if (deciders === 'administrator' && !isAdministrator()) fa.permission = { ...LOOK_ONLY }
    if (da.share) lookOnly(fa)
    return
  }
  const kind = kinds[route.slice(route.lastIndexOf('/') + 1)]
  // before anything is waited for: a page that picks changes its icons right after this
  if (kind && !da.share) Object.assign(fa.config, { img3: 'list.png', rightIcon: kind.rightIcon })
  let isKnown = true
  if (!da.staffData && !da.share && !isCreator()) {
    // nothing is offered that may have to be taken back
    fa.permission = { ...LOOK_ONLY }
    isKnown = await ownStaff().then(
      () => true,
      () => false,
    )
  }
  const decides = decidingTable(fa, route)
  const { configured, ...rights } = ownRights(decides, deciders)
  fa.permission = rights
  // who picks here, or reads lines, does so for a table in which he may have every right
  const isOwnWork = !fa.sign && decides === fa.tbname
  // a visitor has come by a link, and no administrator of his; nor has who only looks around in the example
  if (isKnown && !configured && isOwnWork && !da.share && da.groups.length) toast('没有配置权限，联系组织管理员配置')
  if (da.share) lookOnly(fa)
  else if (kind) {
    if (kind === kinds.List) fa.disabled = true
    const switches = kind.tools(Boolean(fa.Col && fa.Col._id))
    for (const [name, check] of Object.entries(switches)) if (fa.tool[name]) fa.tool[name].check = check
  }
  if (fa.symbols) fa.tool = confirmTool()
  if (fa.disabled) lockColumns(fa)
}

function lookOnly(fa: PageData) {
  fa.permission = { ...LOOK_ONLY }
  fa.disabled = true
  fa.tool = lookTool()
  lockColumns(fa)
  withhold(fa)
}

/** What a link does not tell has no empty field either, here or on what the records name, and no column in a file. */
function withhold(fa: PageData, isToldAbove = (_field: string) => true) {
  const isToldHere = sharedFields(fa.tbname)
  const isTold = (field: string) => isToldAbove(field) && isToldHere(field)
  for (const column of fa.tb_options?.columns ?? [])
    if (!isTold(column.id)) Object.assign(column, { hidden: true, isPrint: false })
  for (const page of [fa.detail, fa.quote]) if (page?.tbname) withhold(page, isTold)
}

function lockColumns(fa: PageData) {
  for (const column of fa.tb_options?.columns ?? []) column.readOnly = true
}
