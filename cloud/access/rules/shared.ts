/** Rights that several tables have alike and that their descriptions do not tell. */
import { either, everybody, member, nobody, ownWithoutCompany, policy } from './policy.ts'

/** A company's records are for its members, a record without a company for its owner. */
export const membersOrOwner = either(member, ownWithoutCompany)

/** All members of a company read and write these, whatever their positions say. */
export const keptByMembers = policy({
  read: membersOrOwner,
  add: membersOrOwner,
  edit: membersOrOwner,
  remove: membersOrOwner,
})

/** The server fills these tables when it starts. Everybody reads them, also before he signs in. */
export const keptByServer = policy({
  read: everybody,
  visitors: everybody,
  add: nobody,
  edit: nobody,
  remove: nobody,
})
