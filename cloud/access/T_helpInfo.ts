import { everybody, nobody, policy } from './rules/policy.ts'

export default policy({ read: everybody, visitors: everybody, add: nobody, edit: nobody, remove: nobody })
