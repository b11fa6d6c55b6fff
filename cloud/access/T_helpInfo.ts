import { everybody, nobody, policy } from './rules/policy.ts'

/** Users change help texts by `saveHelp`, which checks the right itself. */
export default policy({ read: everybody, visitors: everybody, add: nobody, edit: nobody, remove: nobody })
