import { nobody, policy } from './rules/policy.ts'

/** A share is never changed: a link that was sent shows the same records as long as it lasts. */
export default policy({ edit: nobody })
