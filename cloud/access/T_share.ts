import { nobody, policy } from './rules/policy.ts'

export default policy({ edit: nobody })
