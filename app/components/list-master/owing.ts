/** What the user reads before he settles something: with whom, and how much. */
import { money, plain } from '#model/amount.ts'

export interface Owing {
  name: unknown
  due: unknown
  /** What else he should know. */
  beside?: string
}

const MOST_PARTNERS = 5

/** Each partner with his sum, and the sum of all. */
export function whoOwes(partners: Owing[]): string {
  const lines = partners
    .slice(0, MOST_PARTNERS)
    .map(({ name, due, beside = '' }) => `${name || '没有名称'} ${plain(due)}元${beside}`)
  if (partners.length > MOST_PARTNERS) lines.push('……')
  if (partners.length > 1) lines.push(`共${partners.length}家 ${plain(money(...partners.map(({ due }) => due)))}元`)
  return lines.join('\n')
}
