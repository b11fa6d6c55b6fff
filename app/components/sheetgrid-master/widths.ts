/** The widths of the columns in a spreadsheet page. The app does not store the widths that the user drags. */
import type { Column } from '#model/table.ts'
import { fieldOf } from '#app/fields/index.ts'
import { textOf } from '#app/fields/readings.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { letterWidthIn } from '#app/kit/screen.ts'

const ROW_NUMBERS_IN_LETTERS = 2.4
const NARROWEST = 60
const USUAL_WIDTH = 100
const WIDEST = 220
/** The first column stays in sight, and takes at most this part of the screen, unless the user drags it wider. */
const SHARE_OF_FIRST = 0.36

/** A visible column, and its place among all columns. */
export interface ShownColumn {
  x: number
  column: Column
  width: number
  /** The user has dragged the column to this width: it stays, whatever he types or pastes. */
  isDragged?: boolean
}

let letterWidth = 15

const isWide = (one: string) => one >= '\u2000' || 'MWmw@%'.includes(one)
const isCapital = (one: string) => one >= 'A' && one <= 'Z'

/** Only an estimate: measuring thousands of texts would take a phone too long. */
export function widthOfText(text: string) {
  let letters = 0
  for (const one of text) letters += isWide(one) ? 1 : isCapital(one) ? 0.75 : 0.6
  return 18 + letters * letterWidth
}

const mostForFirst = () => Math.max(innerWidth * SHARE_OF_FIRST, USUAL_WIDTH)

export class Widths {
  shown: ShownColumn[] = []
  readonly numbers: number
  private screenWidth = Infinity

  constructor(
    host: HTMLElement,
    private readonly columns: Column[],
  ) {
    letterWidth = letterWidthIn(host) || letterWidth
    this.numbers = Math.round(8 + ROW_NUMBERS_IN_LETTERS * letterWidth)
    this.addNewColumns()
  }

  addNewColumns() {
    const alreadyShown = new Set(this.shown.map(({ column }) => column))
    this.columns.forEach((column, x) => {
      if (!column.hidden && !alreadyShown.has(column)) this.shown.push({ x, column, width: widthOf(column) })
    })
  }

  get fixedWidth() {
    return this.numbers + (this.shown[0]?.width ?? 0)
  }

  spanOf(x1: number, x2: number) {
    let [left, width] = [this.numbers, 0]
    for (const one of this.shown) {
      if (one.x < x1) left += one.width
      else if (one.x <= x2) width += one.width
    }
    return { left, width }
  }

  drag(one: ShownColumn, width: number) {
    this.set(one, width)
    one.isDragged = true
  }

  private set(one: ShownColumn, width: number) {
    one.width = Math.max(Math.round(width), NARROWEST)
  }

  fitOne(one: ShownColumn, rows: Cells[]) {
    this.set(one, this.needed(one, rows, innerWidth))
    one.isDragged = false
  }

  /** Makes columns as wide as their longest value, up to a limit; `numbersOnly` leaves out texts. */
  fit(rows: Cells[], numbersOnly = false) {
    for (const one of this.shown) {
      if (one.isDragged || (numbersOnly && !fieldOf(one.column.type).numeric)) continue
      this.set(one, Math.max(one.width, this.needed(one, rows, WIDEST)))
    }
  }

  /** When the sheet opens, or the user turns the phone upright, the first column leaves room for the others. */
  keepRoom() {
    const [first] = this.shown
    if (first && innerWidth < this.screenWidth && first.width > innerWidth / 2) this.set(first, mostForFirst())
    this.screenWidth = innerWidth
  }

  private needed(one: ShownColumn, rows: Cells[], most: number) {
    const { x, column } = one
    let longest = widthOfText(column.title)
    for (const row of rows) longest = Math.max(longest, widthOfText(textOf(row[x], column)))
    return Math.min(longest, one === this.shown[0] ? mostForFirst() : most)
  }
}

const widthOf = ({ width = '' }: Column) => Math.max(Number.parseFloat(width) || USUAL_WIDTH, NARROWEST)
