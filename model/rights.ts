import type { Deciders, Rights, TableData } from './table.ts'

/** An entry of the rights matrix that a position keeps. */
export interface RightsEntry {
  tbname: string
  cnName?: string
  permission: Rights
  check?: unknown
}

/** The field with which a changed position is sent: the rows of its rights that its user has changed. */
export const RIGHTS_CHANGES = 'permission_changes'

export const ALL_RIGHTS: Readonly<Rights> = { look: true, add: true, edit: true, del: true }
export const LOOK_ONLY: Readonly<Rights> = { look: true, add: false, edit: false, del: false }
export const NO_RIGHTS: Readonly<Rights> = { look: false, add: false, edit: false, del: false }

export interface Member {
  /** The company's creator may do everything. */
  isCreator: boolean
  matrix?: RightsEntry[] | null
}

/** What a member may do with a table of the company; `configured` is false where his position does not name it. */
export function rightsOf(
  { isCreator, matrix }: Member,
  tbname: string,
  { closed }: Pick<TableData, 'closed'> = {},
): Rights & { configured: boolean } {
  if (isCreator) return { ...ALL_RIGHTS, configured: true }
  const entry = Array.isArray(matrix) ? matrix.find((one) => one?.tbname === tbname) : undefined
  return entry?.permission
    ? { ...NO_RIGHTS, ...entry.permission, configured: true }
    : { ...(closed ? NO_RIGHTS : LOOK_ONLY), configured: false }
}

/** Whether a position names the table: it then shows its holder what is closed to his colleagues. */
export function positionNames(member: Member, tbname: string): boolean {
  const rights = rightsOf(member, tbname, { closed: true })
  return RIGHTS.some((right) => rights[right])
}

/** Who decides what is done with a table's records. */
export const decidersOf = ({ rights, mainID }: Pick<TableData, 'rights' | 'mainID'>): Deciders =>
  rights ?? (mainID === 'uid' ? 'owner' : 'position')

/**
 * Whether the matrix in which a boss ticks a position's rights has a row for this description. Menus have no table, but
 * a row: it opens their tiles. The workbench, which has columns but no table, has no row.
 */
export const isInMatrix = (data: TableData) =>
  decidersOf(data) === 'position' && Boolean(data.tb_options && (data.tbname || !data.tb_options.columns.length))

/** Tells visitors with the trial account why they cannot save in a private table. */
export const onlyForTrying = (title: string) => `体验账号仅供试用，不保存${title}`

/** A reference to a record: not empty, and not marked as deleted. */
export const isId = (value: unknown): value is string =>
  typeof value === 'string' && value !== '' && !value.includes('del_')

const listOf = (rights: unknown): RightsEntry[] => (Array.isArray(rights) ? rights : [])

/** The rows of the matrix that a boss has changed; a table that he has taken out comes without any right. */
export function rightsChanged(before: unknown, after: RightsEntry[]): RightsEntry[] {
  const was = new Map(listOf(before).map(({ tbname, permission }) => [tbname, permission]))
  const is = new Set(after.map(({ tbname }) => tbname))
  const isOther = ({ tbname, permission }: RightsEntry) =>
    RIGHTS.some((right) => permission[right] !== was.get(tbname)?.[right])
  const gone = listOf(before).filter(({ tbname }) => !is.has(tbname))
  return [...after.filter(isOther), ...gone.map((entry) => ({ ...entry, permission: NO_RIGHTS }))]
}

/** Whether a position lets its holder look at anything beside the workbench. */
export const opensTable = (stored: unknown) =>
  listOf(stored).some(({ tbname, permission }) => tbname && permission?.look)

export const RIGHTS = Object.keys(NO_RIGHTS) as (keyof Rights)[]

/** The stored rights with these changes. Only tables that may be looked at stay among them. */
export function withRights(stored: unknown, changes: RightsEntry[]): RightsEntry[] {
  const changed = new Set(changes.map(({ tbname }) => tbname))
  return [...listOf(stored).filter(({ tbname }) => !changed.has(tbname)), ...changes].filter(
    ({ permission }) => permission?.look,
  )
}
