/** The user's rights on a page, and the tools that its bar offers him. */
import { ownerOf } from '../data/owner.ts'
import { ALL_RIGHTS, decidersOf, LOOK_ONLY, positionOpens, rightsOf } from '#model/rights.ts'
import type { RightsEntry } from '#model/rights.ts'
import type { Doc, Filter } from '#model/request.ts'
import type { Column, Rights } from '#model/table.ts'
import { closedFields, ownerOfLines, placeOf, placesOf, sharedFields } from '#app/tables.ts'
import { repeatUntilAnswered } from '#app/kit/cloud.ts'
import { toast } from '#app/kit/dialogs.ts'
import type { PageData, Tool } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'
import { settings } from '#app/common/data/settings.ts'
import { ownStaff } from '#app/common/session/company.ts'
import { rowsOf } from '#app/common/request/request.ts'

export const isCreator = () => Boolean(da.groupInfo && da.uid && da.groupInfo.uid === da.uid)

export const isAdministrator = () => Boolean(da.uid) && da.uid === settings.adminUid

export const isOnTrial = () => Boolean(da.uid) && da.userInfo.username === settings.demoUsername

/** The rights of the user's position in the active company; undefined until they are loaded, or if none were set. */
export const ownMatrix = (): RightsEntry[] | undefined => {
  const matrix = da.staffData && da.staffData.position_fid?.permission
  return Array.isArray(matrix) ? matrix : undefined
}

export function ownRights(tbname: string, deciders = decidersFor(tbname)) {
  const rights = rightsOf({ isCreator: isCreator(), matrix: ownMatrix() }, tbname, placeOf(tbname)?.data)
  // every user may found a company
  if (deciders === 'founder') return { ...rights, add: true, configured: true }
  if (deciders !== 'members') return rights
  return { ...(isCreator() || da.staffData ? ALL_RIGHTS : LOOK_ONLY), configured: true }
}

const decidersFor = (tbname = '') => decidersOf(placeOf(tbname)?.data ?? {})

/**
 * Whether the menus show a table. If the position has only one entry in all, that entry decides for every table,
 * whichever table it names. Only tables with `closedWithoutRight` always need an entry of their own.
 */
export function isInMenus(matrix: RightsEntry[] | '' | undefined, tbname?: string) {
  if (decidersFor(tbname) !== 'position') return true
  const entries = matrix || [{ tbname: '', permission: LOOK_ONLY }]
  const isClosed = Boolean(tbname && placeOf(tbname)?.data.closedWithoutRight)
  const entry = entries.length === 1 && !isClosed ? entries[0] : entries.find((one) => one.tbname === tbname)
  return isCreator() || Boolean(entry?.permission.look)
}

/** Whether the server hides this field from the user. A right on its table or on one in `openedBy` reveals it. */
export function isWithheld({ tbname }: Pick<PageData, 'tbname'>, { id }: Column, record: Doc = {}): boolean {
  const closed = closedFields(tbname).find(({ fields }) => fields.includes(id))
  if (!closed) return false
  const place = placeOf(tbname)
  const deciding = (place && ownerOfLines(place)?.data.tbname) ?? tbname
  const own = { isCreator: isCreator(), matrix: ownMatrix() }
  if ([deciding, ...closed.openedBy].some((one) => positionOpens(own, one))) return false
  // the server shows a user his own record whole
  return [record[id]].flat().every((value) => !value)
}

/** A menu leaves out a table with `closedWithoutRight`, such as the pay runs, if the user may not look at it. */
export const isNamedToUser = (tbname = '') => !placeOf(tbname)?.data.closedWithoutRight || ownRights(tbname).look

export const mayLook = (tbname: string) => isInMenus(ownMatrix(), tbname)

/** The user's rights in a company that is not the active one, when he opens its form. */
export async function rightsIn(gid: string, tbname: string): Promise<Rights> {
  const [staffRecord] = await rowsOf({
    tbname: 'T_staff',
    matchObj: { name_fid: da.uid, gid, state: '1' },
    lookupObj: { from: 'T_position', localField: 'position_fid', foreignField: '_id', as: 'quote' },
    projectObj: { quote: 1 },
  })
  return rightsOf({ isCreator: false, matrix: staffRecord?.quote[0]?.permission }, tbname, placeOf(tbname)?.data)
}

type Switches = Record<string, boolean>
interface Kind {
  tools: (saved: boolean) => Switches
  rightIcon: string
}

const noDeletion = { selectDelete: false, allDelete: false }

/** The tools of each kind of page, by the last part of its route. Other pages keep the tools that they have. */
const kinds: Record<string, Kind> = {
  List: {
    tools: () => ({ ...noDeletion, excelout: true, save: false, print: false, share: true }),
    rightIcon: 'search',
  },
  Edit: {
    tools: (saved) => ({
      ...noDeletion,
      save: true,
      print: saved,
      share: saved,
      ...(saved && { excelout: true }),
    }),
    rightIcon: '',
  },
  Table: {
    tools: (saved) => ({ ...noDeletion, excelout: true, save: true, print: saved, share: saved }),
    rightIcon: 'gear-filled',
  },
}

const lookTool = (): Record<string, Tool> => ({
  excelout: { comm: 'excelout', img: 'excelout.png', cnName: '导出Excel', check: true },
})
/** The tool 确定 puts a line into the open record, or makes new records from the rows that the user has ticked. */
export const confirmTool = (check = true): Record<string, Tool> => ({
  save: { comm: 'save', img: 'save.png', cnName: '确定', check },
})

/** Lines have the rights of their record's table. If several tables share the lines, the route tells which one. */
export function decidingTable({ tbname }: PageData, route: string) {
  const here = route.slice(0, route.lastIndexOf('/'))
  const place = placesOf(tbname).find((one) => one.route === here) ?? placeOf(tbname)
  return (place && ownerOfLines(place)?.data.tbname) ?? tbname
}

/** Whether the user reads and deletes what all have written, as the administrator does with complaints. */
export const readsAll = (fa: PageData) => decidersOf(fa) === 'writerAndAdministrator' && isAdministrator()

/** Finds records by id and owner. Where the user may open records of others, as with a share link, the id is enough. */
export const recordFilter = (fa: PageData, _id: string | Filter): Filter =>
  fa.isFoundByIdAlone || da.share || readsAll(fa) ? { _id } : { _id, ...ownerOf(fa) }

/** Sets rights, tools and icons in a page's data. Until the server has answered, a member may only look. */
export async function setPermission(fa: PageData, route = da.routes.at(-1) ?? '') {
  const deciders = decidersOf(fa)
  if (deciders === 'owner' || deciders === 'writerAndAdministrator' || deciders === 'administrator') {
    if (deciders === 'administrator' && !isAdministrator()) fa.permission = { ...LOOK_ONLY }
    if (da.share) lookOnly(fa)
    return
  }
  const kind = kinds[route.slice(route.lastIndexOf('/') + 1)]
  // this must not wait: a page where the user picks records sets its own icons right after this call
  if (kind && !da.share) Object.assign(fa.config, { img3: 'list.png', rightIcon: kind.rightIcon })
  let isKnown = true
  if (!da.staffData && !da.share && !isCreator()) {
    fa.permission = { ...LOOK_ONLY }
    isKnown = await repeatUntilAnswered(() => ownStaff()).then(
      () => true,
      () => false,
    )
  }
  const deciding = decidingTable(fa, route)
  const { configured, ...rights } = ownRights(deciding, deciders)
  fa.permission = rights
  // a user who picks records or reads lines gets no message about missing rights: his work is on another table
  const isOwnWork = !fa.sign && deciding === fa.tbname
  // neither a visitor by a link nor a user without a company has an administrator to ask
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

/** Hides what visitors by a link may not see: columns of a record, of its lines, and of the goods or debts in them. */
function withhold(fa: PageData, isSharedAbove = (_field: string) => true) {
  const isSharedHere = sharedFields(fa.tbname)
  const isShared = (field: string) => isSharedAbove(field) && isSharedHere(field)
  for (const column of fa.tb_options?.columns ?? [])
    if (!isShared(column.id)) Object.assign(column, { hidden: true, isPrint: false })
  for (const page of [fa.detail, fa.quote]) if (page?.tbname) withhold(page, isShared)
}

function lockColumns(fa: PageData) {
  for (const column of fa.tb_options?.columns ?? []) column.readOnly = true
}
