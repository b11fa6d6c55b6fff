/**
 * How a check of a typed value is written down, and what fills a field or makes its number. A column names those that
 * it needs in `funs`, with their parameters by name; pages call them through `check` of `app/common/check/`.
 */
import type { NextNumber } from '../numbers.ts'
import type { Datar, Doc, ZsgcResult, ZuvEvt } from '../request.ts'
import type { Column } from '../table.ts'

type Heads = [titles: string[], ids: string[], positions: number[]] | ''

/** What checks read of a page's data. */
export interface CheckedPage {
  tbname: string
  mainID?: 'gid' | 'uid'
  /** The company whose records it shows. */
  gid?: string
  headArr?: Heads
  tb_options?: { tbname: string; columns?: Column[] }
  /** The table whose record `productId` of this one holds. */
  quote?: { headArr?: Heads }
}

/** The parameters that there are, and what their values mean. */
export interface Vocabulary {
  /** The value of the field. A check that takes it checks the field; one that does not fills it. */
  str: any
  fa: CheckedPage
  /** The record on the form. */
  myCol: Doc
  /** The column's position. */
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
  /** The values that this column has in the rows that are edited together. */
  findArray: unknown[]
  /** The codes that were already given to rows that are edited together. */
  tableArray: unknown[]
  /** The title of another column of the record. */
  codeCnName: string
  len: number | string
  /** Finds the records whose code equals the first value of its filter. */
  zuvEvt: ZuvEvt
  forStr: string // how a date is written, such as YYYY-MM-DD
  condition: number // which of the column designer's lists
  filename: string
  objArr: Doc[]
  l1: string // a single character
  l2: unknown // not used
}

/** What checks need of the app around them. */
export interface Surroundings {
  da: { gid: string; uid: string }
  zuvData(envelope: ZuvEvt, label?: string): Promise<any>
  /** Asks the server without looking whether the user is signed in, and without telling him when it fails. */
  ask(datar: Datar): Promise<ZsgcResult>
  tell(text: string): void
  /** What the back end would give a new record now; nothing when all are taken, or when it lacks what they are made of. */
  nextNumber(asked: Doc): Promise<NextNumber>
}

export interface Check<Names extends readonly (keyof Vocabulary)[] = any, Answer = any> {
  cnName: string
  remark: string
  param: Names
  paramCnName?: Partial<Record<keyof Vocabulary, string>>
  /** A filler's `data` goes into the field; one that makes numbers is asked only while the field is empty. */
  fills?: 'always' | 'once'
  /** The value that a number is made of: when the user changes it on a new record's form, the number is made anew. */
  madeOf?(given: Pick<Vocabulary, Names[number]>): unknown
  run(given: Pick<Vocabulary, Names[number]>, app: Surroundings): Answer
}

export const check = <const Names extends readonly (keyof Vocabulary)[], Answer>(record: Check<Names, Answer>) => record

/** Missing, or nothing but white space; 0 is a value. */
export const isBlank = (value: unknown) => String(value ?? '').replace(/\s/g, '') === ''

export const titlesOf = (page?: { headArr?: Heads }) => (page?.headArr && page.headArr[0]) || []
export const idsOf = (page?: { headArr?: Heads }) => (page?.headArr && page.headArr[1]) || []

/** The filter for the company or the user whose rows a page shows. */
export function owner({ mainID = 'gid', gid }: CheckedPage, { da }: Surroundings) {
  return { [mainID]: (mainID === 'gid' && gid) || da[mainID] }
}
