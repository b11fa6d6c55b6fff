import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'

const NO_LIMIT = 1e15

/** How many can be picked: what is in stock, where that is counted. What comes in need not be there yet. */
export const mostOf = ({ isStatistics, existCount }: Doc) =>
  Number(isStatistics) === 1 && da.mainDetail?.symbols !== '+' ? Math.max(Number(existCount) || 0, 0) : NO_LIMIT
