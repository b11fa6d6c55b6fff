/**
 * `fun`: the shared library as every page has it. Its members join it in `index.ts`; the library's own files reach
 * members of other files through this object, so that one may be there before the other.
 */
import type { Members } from './index.ts'

export const fun = {} as Members
