/** The amount in words that the form for a loan fills in: 12.05 is 壹拾贰元零角伍分, an empty field 零元整. */
import { plain } from './amount.ts'

const DIGITS = '零壹贰叁肆伍陆柒捌玖'
const PLACES = '仟佰拾万仟佰拾亿仟佰拾万仟佰拾元角分'

export function capitals(amount: unknown): string | undefined {
  const [whole = '', fraction = ''] = plain(Number.parseFloat(String(amount))).split('.')
  const digits = whole.replace('-', '') + fraction.slice(0, 2).padEnd(2, '0')
  if (digits.length > PLACES.length) return undefined
  const places = PLACES.slice(-digits.length)
  return (
    (whole.startsWith('-') ? '负' : '') +
    withoutSilentZeros([...digits].map((digit, at) => DIGITS[Number(digit)]! + places[at]).join(''))
  )
}

const withoutSilentZeros = (text: string) =>
  text
    .replace(/零角零分$/, '整')
    .replace(/零[仟佰拾]/g, '零')
    .replace(/零{2,}/g, '零')
    .replace(/零+(?=[亿万])/g, '')
    .replace(/零+元/, '元')
    .replace(/亿零{0,3}万/, '亿')
    .replace(/^元/, '零元')
