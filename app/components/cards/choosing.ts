/** What can be chosen on a card, while a list is there to choose from it. */
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'

const NO_LIMIT = 1e15

/** How many can be picked: what is in stock, where that is counted. What comes in need not be there yet. */
export const mostOf = ({ isStatistics, existCount }: Doc) =>
  Number(isStatistics) === 1 && da.mainDetail?.symbols !== '+' ? Math.max(Number(existCount) || 0, 0) : NO_LIMIT

/** While rows can be ticked, the bar's right icon ticks all or none. */
export const isChecking = ({ config }: PageData) => ['checkbox', 'checkbox-filled'].includes(config?.rightIcon)
