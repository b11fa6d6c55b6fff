/** Rights that several tables have alike and that their descriptions do not tell. */
import { administrator, either, everybody, member, nobody, owner, ownWithoutCompany, policy } from './policy.ts'

const ownerOrAdministrator = either(administrator, owner)

/** What people write to us, and what they write about themselves. */
export const seenByAdministrator = policy({ read: ownerOrAdministrator, remove: ownerOrAdministrator })

const ours = either(member, ownWithoutCompany)

/** What the members of a company share without rights of its own: settings, formulas, print jobs. */
export const keptByMembers = policy({ read: ours, add: ours, edit: ours, remove: ours })

export const keptByServer = policy({
  read: everybody,
  visitors: everybody,
  add: nobody,
  edit: nobody,
  remove: nobody,
})
