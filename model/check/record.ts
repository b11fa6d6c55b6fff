/** Columns name these functions in `funs`: a form or sheet runs them after a change, to check or fill its fields. */
import type { NextNumber } from '../numbers.ts'
import type { Datar, Doc, ZsgcResult, ZuvEvt } from '../request.ts'
import type { Column } from '../table.ts'

type Heads = [columnTitles: string[], columnIds: string[], columnPlaces: number[]] | ''

export interface CheckedPage {
  tbname: string
  mainID?: 'gid' | 'uid'
  gid?: string
  headArr?: Heads
  tb_options?: { tbname: string; columns?: Column[] }
  /** The table from which the record in `productId` comes. */
  quote?: { headArr?: Heads }
}

export interface CheckParameters {
  /** The value of the field. A function without this parameter is not run as a check. */
  str: any
  fa: CheckedPage
  /** The record on the form. */
  myCol: Doc
  /** The column's place in `headArr`. */
  ind: number
  funStr: string // a formula
  minNum: number | string
  maxNum: number | string
  minLength: number | string
  maxLength: number | string
  /** A date text, or "now". */
  minDate: string | number
  maxDate: string | number
  startTime: string | number
  endTime: string | number
  /** The values of this column in all rows that are edited together. */
  findArray: unknown[]
  /** The codes of other new rows, which are not stored yet. */
  tableArray: unknown[]
  /** The title of another column of the record. */
  codeCnName: string
  len: number | string
  /** For `EngCodeNumber`, which makes codes. The first key in `matchObj` is the id of the column that gets the code. */
  zuvEvt: ZuvEvt
  forStr: string // how a date is written, such as YYYY-MM-DD
  condition: number // which of the lists in `designer.ts`
  filename: string
  objArr: Doc[]
  l1: string // a single character
  l2: unknown // not used
}

/** The app passes these functions and values to each check. */
export interface Surroundings {
  da: { gid: string; uid: string }
  zuvData(envelope: ZuvEvt, label?: string): Promise<any>
  /** Sends a query to the server. The user need not be signed in, and is not told if the query fails. */
  askQuietly(datar: Datar): Promise<ZsgcResult>
  tell(text: string): void
  /** The number that a new record would get now. None if all are taken, or if that record is incomplete. */
  nextNumber(asked: Doc): Promise<NextNumber>
}

export interface Check<Names extends readonly (keyof CheckParameters)[] = any, Answer = any> {
  /** `cnName` and `remark` stand only in the catalogue that the server stores: no page shows them. */
  cnName: string
  remark: string
  param: Names
  paramCnName?: Partial<Record<keyof CheckParameters, string>>
  fills?: 'always' | 'ifEmpty'
  /** A value of the form, such as the customer. When the user changes it, the record gets a new number. */
  remadeOnChangeOf?(given: Pick<CheckParameters, Names[number]>): unknown
  /** Returns a `CheckResult`. Its `data` goes into the field if the function fills one. */
  run(given: Pick<CheckParameters, Names[number]>, app: Surroundings): Answer
}

export const titlesInCatalogue = { str: '字符串', fa: '主表配置数据', myCol: '主数据', tableArray: '表内数组' }

export const check = <const Names extends readonly (keyof CheckParameters)[], Answer>(record: Check<Names, Answer>) =>
  record

export const isBlank = (value: unknown) => String(value ?? '').replace(/\s/g, '') === ''

export const titlesOf = (page?: { headArr?: Heads }) => (page?.headArr && page.headArr[0]) || []
export const idsOf = (page?: { headArr?: Heads }) => (page?.headArr && page.headArr[1]) || []

export function ownerFilter({ mainID = 'gid', gid }: CheckedPage, { da }: Surroundings) {
  return { [mainID]: (mainID === 'gid' && gid) || da[mainID] }
}
