/** Settings that a table may give its pages. `app/common/data/com.ts` explains most, and has the usual values. */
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
  /** The picture of each button, such as "list.png". A tap sends this name as the command. An empty name: no button. */
  img1: string
  img2: string
  img3: string
  rightIcon: string
  transparent?: boolean
  linear?: boolean
  bgcolor?: string
  scrollMaxHeight?: number
  placeholder?: string
  /** Nothing reads these four. */
  color?: string
  fontcolor?: string
  share?: boolean
  scrollTop?: number
}

export interface SearchSource {
  _id: string
  name: string
  check: boolean
  zuvEvt: ZuvEvt
}

/** Settings that only one table has. */
export type Own<Keys extends string> = Record<Keys, unknown>

export interface PageSettings {
  M_action?: string
  config?: BarConfig
  tool?: Record<string, Tool>
  icon?: [string[], string[]]
  /** Pictures on the cards of people, by follow state. */
  follow?: string[]
  searchTbnames?: SearchSource[]
  printType?: string
  maxCount?: number
  upfileTitle?: string
  cardNumBoxshow?: boolean
  serialCodeInd?: number
  /** No page reads this yet. */
  dropId?: Doc
  headArr?: [string[], string[], number[]]
  Col?: Doc
  Colr?: Projection
}
