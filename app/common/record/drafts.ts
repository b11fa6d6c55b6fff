/** The phone keeps the unsaved entries of a form for a week, under the address of the form. */
import { DAY, now } from '#model/clock.ts'
import { da } from '#app/common/data/da.ts'
import { storedUnder } from '#app/kit/storage.ts'

export const DRAFTS = 'draft '

/** What a user has begun on a Friday is still there after a few days off. */
const DRAFT_LIFETIME = 7 * DAY
export const isFresh = ({ at }: { at: number }) => now() - at <= DRAFT_LIFETIME

/** The user reads this number before he signs out, since that deletes his drafts. */
export const countOwnDrafts = () =>
  storedUnder<Record<string, { uid: string; at: number }>>(DRAFTS)
    .flatMap((drafts) => Object.values(drafts))
    .filter((draft) => draft.uid === da.uid && isFresh(draft)).length
