/** Exact arithmetic with decimals: 10.1 and 20.2 make 30.3, and a half is always rounded away from zero. */

/** 2.50 has 250 units and 2 places. */
interface Decimal {
  units: bigint
  places: number
}

const NUMERAL = /^\s*[-+]?(\d+(\.\d*)?|\.\d+)([eE][-+]?\d{1,2})?\s*$/
/** Longer texts are no numbers, as in the database. */
export const LONGEST_NUMERAL = 50

export const isNumeric = (value: unknown): value is string | number =>
  (typeof value === 'number' || (typeof value === 'string' && value.length <= LONGEST_NUMERAL)) &&
  NUMERAL.test(String(value))

/** A value that is no number, such as an empty text, counts as 0. */
export const toNumber = (value: unknown) => (isNumeric(value) ? Number(value) : 0)

export const sum = (...values: unknown[]) => Number(textOf(values.map(decimalOf).reduce(plus, ZERO)))

export const difference = (value: unknown, less: unknown) =>
  Number(textOf(plus(decimalOf(value), negative(decimalOf(less)))))

export const product = (one: unknown, other: unknown, places: number) =>
  Number(textOf(roundedTo(times(decimalOf(one), decimalOf(other)), places)))

export function quotient(value: unknown, divisor: unknown, places: number) {
  const [over, under] = [decimalOf(value), decimalOf(divisor)]
  if (under.units === 0n) return NaN
  const units = divide(shift(over.units, places + under.places), shift(under.units, over.places))
  return Number(textOf({ units, places }))
}

export const round = (value: unknown, places: number) => Number(fixed(value, places))

export const fixed = (value: unknown, places: number) => textOf(roundedTo(decimalOf(value), places))

/** Adds up sums of money, and rounds to four decimals. */
export const money = (...values: unknown[]) => round(sum(...values), 4)

/** The shortest decimal text, never with an exponent. */
export const plain = (value: unknown) => textOf(decimalOf(value)).replace(/\.0+$|(\.\d*?)0+$/, '$1')

const ZERO: Decimal = { units: 0n, places: 0 }

function decimalOf(value: unknown): Decimal {
  if (!isNumeric(value)) return ZERO
  const [digits = '', exponent = '0'] = String(value).trim().toLowerCase().split('e')
  const [whole, fraction = ''] = digits.split('.')
  const units = BigInt(whole + fraction)
  const places = fraction.length - Number(exponent)
  return places < 0 ? { units: shift(units, -places), places: 0 } : { units, places }
}

function textOf({ units, places }: Decimal) {
  const digits = String(units < 0n ? -units : units).padStart(places + 1, '0')
  const point = digits.length - places
  return (units < 0n ? '-' : '') + digits.slice(0, point) + (places ? `.${digits.slice(point)}` : '')
}

const shift = (units: bigint, places: number) => units * 10n ** BigInt(places)
const negative = ({ units, places }: Decimal): Decimal => ({ units: -units, places })
const times = (one: Decimal, other: Decimal): Decimal => ({
  units: one.units * other.units,
  places: one.places + other.places,
})

function plus(one: Decimal, other: Decimal): Decimal {
  const places = Math.max(one.places, other.places)
  return { units: shift(one.units, places - one.places) + shift(other.units, places - other.places), places }
}

const roundedTo = ({ units, places }: Decimal, wanted: number): Decimal => ({
  units: places > wanted ? divide(units, shift(1n, places - wanted)) : shift(units, wanted - places),
  places: wanted,
})

/** Divides, and rounds to a whole number: 2.5 to 3, and -2.5 to -3. */
function divide(units: bigint, by: bigint) {
  const [over, under] = by < 0n ? [-units, -by] : [units, by]
  return (2n * over + (over < 0n ? -under : under)) / (2n * under)
}
