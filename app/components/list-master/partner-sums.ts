/** Lists the partners and their sums, in the question that the user answers before he settles open items. */
import { money, plain } from '#model/amount.ts'

export interface PartnerSum {
  name: unknown
  due: unknown
  remark?: string
}

const MOST_PARTNERS = 5

export function partnerSums(partners: PartnerSum[]): string {
  const lines = partners
    .slice(0, MOST_PARTNERS)
    .map(({ name, due, remark = '' }) => `${name || '没有名称'} ${plain(due)}元${remark}`)
  if (partners.length > MOST_PARTNERS) lines.push('……')
  if (partners.length > 1) lines.push(`共${partners.length}家 ${plain(money(...partners.map(({ due }) => due)))}元`)
  return lines.join('\n')
}
