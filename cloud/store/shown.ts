import type { Doc } from '#model/request.ts'
import type { View } from './types.ts'

/** A record without the fields that its reader may not see. */
export const shown = (doc: Doc, shows: View['shows']): Doc =>
  shows ? Object.fromEntries(Object.entries(doc).filter(([field]) => shows(field))) : doc
