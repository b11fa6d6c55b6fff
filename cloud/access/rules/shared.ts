/** Rights that several tables have alike and that their descriptions do not tell. */
import { either, everybody, member, nobody, ownWithoutCompany, policy } from './policy.ts'

export const ours = either(member, ownWithoutCompany)

/** What the members of a company share without rights of its own: settings, formulas, print jobs. */
export const keptByMembers = policy({ read: ours, add: ours, edit: ours, remove: ours })

export const keptByServer = policy({
  read: everybody,
  visitors: everybody,
  add: nobody,
  edit: nobody,
  remove: nobody,
})
