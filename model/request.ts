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
  /** Saves nothing, but asks for the lost answer to the save with this key: 410 where the server has stored none. */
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
  /** The app asks by itself, not for the user: he is not told when it fails. */
  quiet?: boolean
  /** The app cannot start without the answer: when it gets lost, the app asks again. */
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

/** A new record's field with a key from its form: when a phone sends it twice, the server stores it only once. */
export const RECORD_KEY = 'form_key'

/** Tells the user that his save was not sent, or that the server has stored nothing of it. */
export const NOT_STORED = '尚未保存，内容已保留，请稍后再试'

/**
 * A form's field with the keys of those of its saves whose answers came only after the user had typed more. By them the
 * server sees that the record is as he has left it: he may correct it even if he may only add records.
 */
export const CORRECTS_KEY = 'form_corrects'

export const correctedBy = ({ [CORRECTS_KEY]: keys }: Doc): string[] =>
  Array.isArray(keys) ? keys.slice(-MOST_LATE).filter((key) => typeof key === 'string') : []

/** The server looks at no more keys of one form. */
const MOST_LATE = 100

/** A change's field with the old values that its form has shown: they tell the server what a colleague has changed. */
export const SEEN_FIELDS = 'form_seen'
