/** The format of most requests from app to server, for the function `ZSGC`, and of the answers. */

export type Action =
  | 'ChaXun' // read
  | 'ChaXunCount'
  | 'ChaXunSum' // read all, without paging
  | 'ChaXunFL' // read grouped
  | 'ChaXunFLSUM' // read group totals
  | 'Max' // read the record with the greatest value in a field
  | 'TianJia' // add
  | 'XiuGai' // change
  | 'ShanChu' // delete
  | 'MoRen' // make this record the owner's default

/** The `gid` of records that all companies share, such as help texts. */
export const ALL_COMPANIES = '1'
/** In a filter by `uid` or `gid`: records of any user or company, but not those that all share. */
export const ANY_OWNER = { $ne: 1 }

export type Filter = Record<string, unknown>
/** A deletion with an empty filter would delete the whole table. */
export const isEmptyFilter = (filter: Filter = {}) =>
  Object.values(filter).every((value) => value === '' || value === null || value === undefined)

export type Projection = Record<string, unknown>
export type Doc = Record<string, any>

export interface Lookup {
  from: string
  localField: string
  foreignField: string
  as: string
}

export interface Datar {
  tbname: string
  M_action: Action
  matchObj?: Filter
  projectObj?: Projection
  lookupObj?: Lookup | Record<string, never>
  lookArr?: Lookup[]
  proArr?: Projection[]
  groupColName?: string
  pushObj?: Record<string, unknown>
  sortText?: string
  contentObj?: Doc | Doc[]
  page?: number
  pageSize?: number
  saveKey?: string
  /** Asks whether the save with this `saveKey` is stored, and saves nothing itself. The answer 410 means no. */
  asks?: boolean
}

export const onlyReads = (request: unknown) => {
  const { M_action = '', asks = false } = (request ?? {}) as Partial<Datar>
  return asks || /^(ChaXun|Max$)/.test(M_action)
}

/** A request, with settings for how the app sends it. A caller who sets `list` gets only the rows of the answer. */
export interface ZuvEvt {
  datar: Datar
  isLoad?: 'loading' | 'more' | 'noMore'
  list?: unknown[]
  /** The request saves what the user has typed, imported or chosen. If no answer comes, he reads “可能已经保存”. */
  typed?: boolean
  /** The user has not asked for the request, and is not told when it fails. */
  quiet?: boolean
  /** If no answer comes within seconds, the app asks a second time. */
  again?: boolean
}

export interface ZsgcData {
  data?: Doc[]
  affectedDocs?: number
  total?: number
  summation?: number
  sumquantity?: number
  id?: string
  ids?: string[]
  updated?: number
  /** The time of the change, in answers that tell it. */
  up_time?: number
}

export interface ZsgcResult {
  code: number
  msg: string
  data?: ZsgcData
}

/** Sent with a new record: a key from its form. If the phone sends the record again, the server stores it only once. */
export const RECORD_KEY = 'form_key'

export const NOT_STORED = '尚未保存，内容已保留，请稍后再试'

/**
 * Sent with a record: the keys of earlier saves whose answers reached the form late. By these keys the server sees that
 * the user corrects his own save. The right to add records is enough for that.
 */
export const CORRECTS_KEY = 'form_corrects'

export const lateSaveKeys = ({ [CORRECTS_KEY]: keys }: Doc): string[] =>
  Array.isArray(keys) ? keys.slice(-MOST_KEYS).filter((key) => typeof key === 'string') : []

const MOST_KEYS = 100

/**
 * Sent with changed amounts and lists: their earlier values, as the form had loaded them. These show the server what a
 * colleague has changed since. A superior who decides on a loan, for example, also sends the loan as he has read it.
 */
export const SEEN_FIELDS = 'form_seen'
