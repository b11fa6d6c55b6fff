/** Matches a number with a unit that does not change it, such as ¥80元. 10% does not match, because it is not 10. */
const WITH_SIGN_AND_UNIT = /^([-+]?)\s*¥?\s*([\d.,]+)\s*(?:元整?|块|圆|个|张)?$/
const GROUPED = /^[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/
/** Some keyboards have a comma in place of the decimal point: 12,5 is 12.5. */
const WITH_COMMA = /^(\d+,\d{1,2}|0,\d+)$/
const NUMERAL = /^(\d+\.?\d*|\.\d+)$/
const LONGEST = 100

/** Reads a typed or pasted "¥1,200元" as 1200. A text whose number is unclear, such as "1,2000", stays as it is. */
export function readNumber(text: string): string {
  if (text.length > LONGEST) return text
  // 5² is neither 5 nor 52
  if (/\p{No}/u.test(text)) return text
  const plain = text.normalize('NFKC').trim().replaceAll('−', '-').replaceAll('。', '.')
  // a user who has typed only a sign or a point has entered no number yet
  if (/^[-+.]?$/.test(plain)) return ''
  const [, sign, written = ''] = WITH_SIGN_AND_UNIT.exec(plain) ?? []
  const digits = GROUPED.test(written)
    ? written.replaceAll(',', '')
    : WITH_COMMA.test(written)
      ? written.replace(',', '.')
      : written
  return NUMERAL.test(digits) ? `${sign}${digits}` : text
}
