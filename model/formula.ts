/**
 * Computes the formulas by which users convert units, such as 出库数量*500. A field can itself hold a calculation:
 * the size 1194*889 is put into the formula as it is.
 */
import { isNumeric, plain, round } from './amount.ts'
import { failed, passed, type CheckResult } from './check/result.ts'
import type { Doc } from './request.ts'

interface FormulaSource {
  titles: string[]
  ids: string[]
  record: Doc
}

const LETTER = '[\\u4e00-\\u9fa5A-Za-z]'
const TITLE = new RegExp(`${LETTER}+`, 'g')
const ALLOWED = new RegExp(`${LETTER}|[\\d.()]`)
const BORDER = new RegExp(`[\\d.](?=${LETTER})|${LETTER}(?=[\\d.])`, 'g')
const OPERATORS = '/+-*'
/** A short limit, since each title may stand for a long text. */
const LONGEST_FORMULA = 500

export function evaluate(formula: string, sources: FormulaSource[]): CheckResult {
  const mistake = formula.length > LONGEST_FORMULA ? '公式过长' : findMistake(formula)
  if (mistake) return failed(mistake, '')

  let unknownTitle = ''
  const arithmetic = separated(formula).replace(TITLE, (title) => {
    const source = sources.find(({ titles }) => titles.includes(title))
    if (!source) unknownTitle ||= title
    return source ? textOfValue(source.record[source.ids[source.titles.indexOf(title)]!]) : ''
  })
  if (unknownTitle) return failed(`没有找到列名“${unknownTitle}”`, '')

  const value = compute(arithmetic)
  if (value === undefined) return failed(`计算失败,算式错误 “${arithmetic}”`, '')
  return Number.isNaN(value) ? failed('计算失败', arithmetic) : passed('计算成功', withoutDrift(value))
}

function findMistake(formula: string) {
  let previous = ''
  for (const character of formula) {
    const isOperator = OPERATORS.includes(character)
    if (isOperator && previous && OPERATORS.includes(previous)) return `错误算式符号 “ ${previous}${character} ”`
    if (!isOperator && !ALLOWED.test(character)) return `错误的字符“ ${character} ”`
    previous = character
  }
  return ''
}

/** If 数量 is 3, 数量2 must not become 32: it becomes "3 2", which is refused. */
const separated = (formula: string) => formula.replace(BORDER, '$& ')

function textOfValue(value: unknown) {
  if (isNumeric(value)) return plain(value)
  return String(value ?? '').trim() || '0'
}

/** Drops the last digits, in which binary fractions are wrong, so that a half is rounded up. */
function withoutDrift(value: number) {
  if (!Number.isFinite(value)) return value
  return round(Math.abs(value) < 1e10 ? value.toPrecision(15) : value, 4)
}

/** Returns undefined if the text is no arithmetic. 1/0 is Infinity, and 0/0 is NaN. */
function compute(text: string): number | undefined {
  let at = 0
  const take = (pattern: RegExp) => {
    pattern.lastIndex = at
    const found = pattern.exec(text)?.[0] ?? ''
    at += found.length
    return found
  }

  const sum = () => {
    let value = term()
    for (let sign = take(/[+-]/y); sign; sign = take(/[+-]/y)) value += sign === '-' ? -term() : term()
    return value
  }
  const term = () => {
    let value = operand()
    for (let sign = take(/[*/]/y); sign; sign = take(/[*/]/y))
      value = sign === '*' ? value * operand() : value / operand()
    return value
  }
  const operand = (): number => {
    const sign = take(/[+-]/y)
    if (sign) return sign === '-' ? -operand() : operand()
    if (take(/\(/y)) {
      const value = sum()
      if (!take(/\)/y)) throw new SyntaxError('unclosed bracket')
      return value
    }
    const number = take(/(0|[1-9]\d*)(\.\d*)?|\.\d+/y)
    if (!number) throw new SyntaxError('no operand')
    return Number(number)
  }

  if (/--|\+\+/.test(text)) return undefined
  try {
    const value = sum()
    return at === text.length ? value : undefined
  } catch {
    // the text has a mistake, or too many brackets within brackets
    return undefined
  }
}
