/** What a table's description may say of its pages themselves. What it leaves out is as on every other page. */
import type { Doc, Projection, ZuvEvt } from './request.ts'

export interface Tool {
  /** The command that a tap sends to the page. */
  comm: string
  img: string
  cnName: string
  /** The user is offered the command: in the tool drawer, or by the button below a form. */
  check: boolean
}

export interface BarConfig {
  title: string
  /** How the bar shows its three buttons. 1: in a capsule; 2: in a box; others: not at all. */
  type: number
  /** Names of the buttons' pictures, and their commands; empty ones are not there. */
  img1: string
  img2: string
  img3: string
  rightIcon: string
  transparent?: boolean
  linear?: boolean
  bgcolor?: string
  scrollMaxHeight?: number
  /** Of the search box. */
  placeholder?: string
  /** The bar draws nothing by these. */
  color?: string
  fontcolor?: string
  share?: boolean
  scrollTop?: number
}

/** Another table in which a page may search. */
export interface SearchSource {
  _id: string
  name: string
  check: boolean
  zuvEvt: ZuvEvt
}

/** Entries of a description that only this table's own pages read. */
export type Own<Keys extends string> = Record<Keys, unknown>

export interface PageWords {
  M_action?: string
  config?: BarConfig
  tool?: Record<string, Tool>
  /** Pictures and colours of the card's state icon, by state. */
  icon?: [string[], string[]]
  /** Pictures by follow state, on the cards of people. */
  follow?: string[]
  searchTbnames?: SearchSource[]
  printType?: string
  maxCount?: number
  upfileTitle?: string
  cardNumBoxshow?: boolean
  serialCodeInd?: number
  dropId?: Doc
  /** The columns' titles, ids and places, and an empty record: pages make both from the columns when they start. */
  headArr?: [string[], string[], number[]]
  Col?: Doc
  /** The fields that requests for the records name. */
  Colr?: Projection
}
