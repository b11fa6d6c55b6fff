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
  /** 1: three buttons in a capsule; 2: in a box; others: none. */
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
  /** Nothing is drawn by these. */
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

/** What a page keeps in its description for itself alone, by name. */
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
  /** Follow from the columns; pages build the first two again when they start. */
  headArr?: [string[], string[], number[]]
  Col?: Doc
  Colr?: Projection
}
