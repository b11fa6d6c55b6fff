/** The one request format in which the app asks the back end's data function `ZSGC` for anything, and its reply. */

export type Action =
  | 'ChaXun' // read
  | 'ChaXunCount'
  | 'ChaXunSum' // read all, without paging
  | 'ChaXunFL' // read grouped
  | 'ChaXunFLSUM' // read group totals
  | 'Max'
  | 'TianJia' // add
  | 'XiuGai' // change
  | 'ShanChu' // delete
  | 'MoRen' // make this record the owner's default

export type Filter = Record<string, unknown>
/** No condition, or only empty values: a deletion would take the whole table. */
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
  /** The key under which a form saves one record. */
  saveKey?: string
  /** Only asks for the answer to such a save, which got lost: 410 where nothing is stored under its key. */
  asks?: boolean
}

/** Whether a request changes nothing. */
export const onlyAsks = (request: unknown) => {
  const { M_action = '', asks = false } = (request ?? {}) as Partial<Datar>
  return asks || /^(ChaXun|Max$)/.test(M_action)
}

/** What the app says of a request beside `datar`. With a `list` the caller wants the rows themselves. */
export interface ZuvEvt {
  datar: Datar
  isLoad?: 'loading' | 'more' | 'noMore'
  list?: unknown[]
  /** The user has typed what is sent, and it stays on his form until it is stored. */
  typed?: boolean
  /** The app asks by itself: that it fails is no news for the user. */
  quiet?: boolean
  /** The app's start waits for the answer: where it gets lost, the call asks again. */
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
  /** When the records were changed, where the back end says so itself. */
  up_time?: number
}

export interface ZsgcResult {
  code: number
  msg: string
  data?: ZsgcData
}

/** A new record's field that carries the key under which it is sent: sent again, it gets the first answer. */
export const RECORD_KEY = 'form_key'

/** Of a save that was not sent, or of which nothing is stored. */
export const NOT_STORED = '尚未保存，内容已保留，请稍后再试'

/**
 * A form's field with the keys of its saves whose answers came late, when its user had typed more: also a user who may
 * only add corrects what these have stored, and takes away its lines.
 */
export const CORRECTS_KEY = 'form_corrects'

export const correctedBy = ({ [CORRECTS_KEY]: keys }: Doc): string[] =>
  Array.isArray(keys) ? keys.slice(-MOST_LATE).filter((key) => typeof key === 'string') : []

/** No form loses more answers. */
const MOST_LATE = 100

/** A change's field with what its form has shown of fields that others may have changed meanwhile. */
export const SEEN_FIELDS = 'form_seen'
