import type { Doc } from '#model/request.ts'
import { policy, type Rule } from './rules/policy.ts'

/** Whoever knows a number may see how many codes it has had. The server counts them itself. */
const ofNumber: Rule = (_me, { match }) => {
  const { telphone } = match as Doc
  return typeof telphone === 'string' && telphone !== '' && { telphone }
}

export default policy({ read: ofNumber, visitors: ofNumber })
