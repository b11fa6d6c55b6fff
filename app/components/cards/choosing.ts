/** The user chooses from a list of cards: how many of an article he takes, or which rows he ticks. */
import type { Doc } from '#model/request.ts'
import type { PageData } from '#app/common/data/com.ts'
import { da } from '#app/common/data/da.ts'

const NO_LIMIT = 1e15

/** The user can choose at most what is in stock. Goods that come in, or are not counted, have no limit. */
export const mostOf = ({ isStatistics, existCount }: Doc) =>
  Number(isStatistics) === 1 && da.mainDetail?.symbols !== '+' ? Math.max(Number(existCount) || 0, 0) : NO_LIMIT

/** The user has come from another page, which gets what he chooses when he taps 确定. */
export const choosesForOtherPage = ({ config }: PageData) => config?.img3 === 'affirm.png'

/** While the user ticks rows, the icon at the right of the bar ticks all or none. */
export const isTicking = ({ config }: PageData) => ['checkbox', 'checkbox-filled'].includes(config?.rightIcon)

export const endTicking = ({ config }: PageData) => void (config.rightIcon = 'search')
