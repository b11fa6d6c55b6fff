import { everybody, nobody, policy } from './rules/policy.ts'

/** Users change help texts all the same, by a writer that checks the right itself: `saveHelp`. */
export default policy({ read: everybody, visitors: everybody, add: nobody, edit: nobody, remove: nobody })
