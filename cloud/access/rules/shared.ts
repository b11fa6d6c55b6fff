/** Rights that several tables have alike and that their descriptions do not tell. */
import { either, everybody, member, nobody, ownWithoutCompany, policy } from './policy.ts'

/** A company's records are for its members, a record without a company for its owner. */
export const membersOrOwner = either(member, ownWithoutCompany)

/** What the members of a company share without rights of its own: settings, formulas, print jobs. */
export const keptByMembers = policy({
  read: membersOrOwner,
  add: membersOrOwner,
  edit: membersOrOwner,
  remove: membersOrOwner,
})

export const keptByServer = policy({
  read: everybody,
  visitors: everybody,
  add: nobody,
  edit: nobody,
  remove: nobody,
})
