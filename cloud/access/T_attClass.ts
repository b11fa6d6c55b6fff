import { namedByPosition, policy } from './rules/policy.ts'

/** A worker reads the shifts of his own position. */
export default policy({ readsToo: namedByPosition((position) => [position.attendance_fids].flat()) })
