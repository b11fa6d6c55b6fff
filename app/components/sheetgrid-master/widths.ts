/** How wide the columns of a sheet are. */
import type { Column } from '#model/table.ts'
import { fieldOf } from '#app/fields/index.ts'
import { textOf } from '#app/fields/readings.ts'
import type { Cells } from '#app/common/sheet/sheetRows.ts'
import { letterWidthIn } from '#app/kit/screen.ts'

/** The width of the row numbers, in Chinese letters beside their margins. */
const NUMBERS = 2.4
const NARROWEST = 60
const USUAL_WIDTH = 100
const WIDEST = 220
/** The first column, which stays in sight, takes at most this part of the screen's width. */
const HELD = 0.36

/** A column that is shown, by its place among all. */
export interface Shown {
  x: number
  column: Column
  width: number
}

/** How wide a Chinese letter is drawn. */
let letter = 15

/** Signs, arrows and the like are drawn as wide as Chinese letters, and so are these. */
const isWide = (one: string) => one >= '\u2000' || 'MWmw@%'.includes(one)
const isCapital = (one: string) => one >= 'A' && one <= 'Z'

/** As many pixels as a text takes, or a few more. */
export function lengthOf(text: string) {
  let letters = 0
  for (const one of text) letters += isWide(one) ? 1 : isCapital(one) ? 0.75 : 0.6
  return 18 + letters * letter
}

const mostHeld = () => Math.max(innerWidth * HELD, USUAL_WIDTH)

export class Widths {
  /** The first of them stays in sight beside the row numbers. */
  shown: Shown[] = []
  readonly numbers: number

  constructor(
    host: HTMLElement,
    private readonly columns: Column[],
  ) {
    letter = letterWidthIn(host) || letter
    this.numbers = Math.round(8 + NUMBERS * letter)
    this.take()
  }

  /** Adds the columns that are new. */
  take() {
    const known = new Set(this.shown.map(({ column }) => column))
    this.columns.forEach((column, x) => {
      if (!column.hidden && !known.has(column)) this.shown.push({ x, column, width: widthOf(column) })
    })
  }

  /** How much of the width the row numbers and the first column take, wherever the sheet is. */
  get held() {
    return this.numbers + (this.shown[0]?.width ?? 0)
  }

  across(x1: number, x2: number) {
    let [left, width] = [this.numbers, 0]
    for (const one of this.shown) {
      if (one.x < x1) left += one.width
      else if (one.x <= x2) width += one.width
    }
    return { left, width }
  }

  set(one: Shown, width: number) {
    one.width = Math.max(Math.round(width), NARROWEST)
  }

  /** As wide as its title and these rows need. */
  fitOne(one: Shown, rows: Cells[]) {
    this.set(one, this.needed(one, rows, innerWidth))
  }

  /** Makes columns as wide as what they hold, within reason; `numbersOnly` leaves the others as they are. */
  fit(rows: Cells[], numbersOnly = false) {
    for (const one of this.shown) {
      if (numbersOnly && !fieldOf(one.column.type).numeric) continue
      this.set(one, Math.max(one.width, this.needed(one, rows, WIDEST)))
    }
  }

  /** When the phone was turned upright, the first column leaves room for the others. */
  keepRoom() {
    const [held] = this.shown
    if (held && held.width > innerWidth / 2) this.set(held, mostHeld())
  }

  private needed(one: Shown, rows: Cells[], most: number) {
    const { x, column } = one
    let longest = lengthOf(column.title)
    for (const row of rows) longest = Math.max(longest, lengthOf(textOf(row[x], column)))
    return Math.min(longest, one === this.shown[0] ? mostHeld() : most)
  }
}

const widthOf = ({ width = '' }: Column) => Math.max(Number.parseFloat(width) || USUAL_WIDTH, NARROWEST)
