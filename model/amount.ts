/**
 * Amounts as people count them. They are kept as texts or numbers; both are read as the decimal that they show, so
 * that 10.1 and 20.2 make 30.3, and a half is rounded away from zero whatever its binary form is.
 */
interface Decimal {
  /** The digits without their point. */
  units: bigint
  places: number
}

const NUMERAL = /^\s*[-+]?(\d+(\.\d*)?|\.\d+)([eE][-+]?\d{1,2})?\s*$/
/** Characters. The database takes a longer text for no number, too. */
export const LONGEST_NUMERAL = 50

export const isNumeric = (value: unknown): value is string | number =>
  (typeof value === 'number' || (typeof value === 'string' && value.length <= LONGEST_NUMERAL)) &&
  NUMERAL.test(String(value))

/** Empty and other texts count as 0. */
export const toNumber = (value: unknown) => (isNumeric(value) ? Number(value) : 0)

export const sum = (...values: unknown[]) => Number(write(values.map(read).reduce(plus, ZERO)))

export const difference = (value: unknown, less: unknown) => Number(write(plus(read(value), negative(read(less)))))

export const product = (one: unknown, other: unknown, places: number) =>
  Number(write(roundedTo(times(read(one), read(other)), places)))

/** NaN when `divisor` is 0. */
export function quotient(value: unknown, divisor: unknown, places: number) {
  const [over, under] = [read(value), read(divisor)]
  if (under.units === 0n) return NaN
  const units = divide(shift(over.units, places + under.places), shift(under.units, over.places))
  return Number(write({ units, places }))
}

export const round = (value: unknown, places: number) => Number(fixed(value, places))

/** The rounded value as a text with exactly so many decimals. */
export const fixed = (value: unknown, places: number) => write(roundedTo(read(value), places))

/** A sum of money, as it is shown and stored. */
export const money = (...values: unknown[]) => round(sum(...values), 4)

/** The shortest decimal text, never with an exponent. */
export const plain = (value: unknown) => write(read(value)).replace(/\.0+$|(\.\d*?)0+$/, '$1')

const ZERO: Decimal = { units: 0n, places: 0 }

function read(value: unknown): Decimal {
  if (!isNumeric(value)) return ZERO
  const [digits = '', exponent = '0'] = String(value).trim().toLowerCase().split('e')
  const [whole, fraction = ''] = digits.split('.')
  const units = BigInt(whole + fraction)
  const places = fraction.length - Number(exponent)
  return places < 0 ? { units: shift(units, -places), places: 0 } : { units, places }
}

function write({ units, places }: Decimal) {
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

/** To the nearest whole, halves away from zero. */
function divide(units: bigint, by: bigint) {
  const [over, under] = by < 0n ? [-units, -by] : [units, by]
  return (2n * over + (over < 0n ? -under : under)) / (2n * under)
}
