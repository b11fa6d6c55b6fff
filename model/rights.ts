import type { Deciders, Rights, TableData } from './table.ts'

export interface RightsEntry {
  tbname: string
  cnName?: string
  permission: Rights
  check?: unknown
}

/** Sent with a changed position: only the tables whose rights the user has changed. */
export const RIGHTS_CHANGES = 'permission_changes'

export const ALL_RIGHTS: Readonly<Rights> = { look: true, add: true, edit: true, del: true }
export const LOOK_ONLY: Readonly<Rights> = { look: true, add: false, edit: false, del: false }
export const NO_RIGHTS: Readonly<Rights> = { look: false, add: false, edit: false, del: false }

export interface Member {
  /** The founder of the company may do everything. */
  isCreator: boolean
  matrix?: RightsEntry[] | null
}

/** `configured` is false if the member's position does not mention the table. */
export function rightsOf(
  { isCreator, matrix }: Member,
  tbname: string,
  { closedWithoutRight }: Pick<TableData, 'closedWithoutRight'> = {},
): Rights & { configured: boolean } {
  if (isCreator) return { ...ALL_RIGHTS, configured: true }
  const entry = Array.isArray(matrix) ? matrix.find((one) => one?.tbname === tbname) : undefined
  return entry?.permission
    ? { ...NO_RIGHTS, ...entry.permission, configured: true }
    : { ...(closedWithoutRight ? NO_RIGHTS : LOOK_ONLY), configured: false }
}

/** Whether the member has any right on the table. Then he also sees fields that are closed to others, such as wages. */
export function positionOpens(member: Member, tbname: string): boolean {
  const rights = rightsOf(member, tbname, { closedWithoutRight: true })
  return RIGHTS.some((right) => rights[right])
}

export const decidersOf = ({ rights, mainID }: Pick<TableData, 'rights' | 'mainID'>): Deciders =>
  rights ?? (mainID === 'uid' ? 'owner' : 'position')

/** Whether a boss can tick rights for this table or menu. A menu has neither `tbname` nor columns. */
export const isInMatrix = (data: TableData) =>
  decidersOf(data) === 'position' && Boolean(data.tb_options && (data.tbname || !data.tb_options.columns.length))

export const trialRefusal = (title: string) => `体验账号仅供试用，不保存${title}`

/** Some deleted records stay, with "del_" in front of their owner's id. Such a text names no user or company. */
export const isId = (value: unknown): value is string =>
  typeof value === 'string' && value !== '' && !value.includes('del_')

const listOf = (rights: unknown): RightsEntry[] => (Array.isArray(rights) ? rights : [])

/** Returns the tables whose rights the boss has changed. If he took a table off the list, all its rights are false. */
export function rightsChanged(before: unknown, after: RightsEntry[]): RightsEntry[] {
  const oldRights = new Map(listOf(before).map(({ tbname, permission }) => [tbname, permission]))
  const keptTables = new Set(after.map(({ tbname }) => tbname))
  const isOther = ({ tbname, permission }: RightsEntry) =>
    RIGHTS.some((right) => permission[right] !== oldRights.get(tbname)?.[right])
  const removedEntries = listOf(before).filter(({ tbname }) => !keptTables.has(tbname))
  return [...after.filter(isOther), ...removedEntries.map((entry) => ({ ...entry, permission: NO_RIGHTS }))]
}

export const opensAnyTable = (stored: unknown) =>
  listOf(stored).some(({ tbname, permission }) => tbname && permission?.look)

export const RIGHTS = Object.keys(NO_RIGHTS) as (keyof Rights)[]

/** Only tables that the holder may look at stay in the list. */
export function withRights(stored: unknown, changes: RightsEntry[]): RightsEntry[] {
  const changedTables = new Set(changes.map(({ tbname }) => tbname))
  return [...listOf(stored).filter(({ tbname }) => !changedTables.has(tbname)), ...changes].filter(
    ({ permission }) => permission?.look,
  )
}
