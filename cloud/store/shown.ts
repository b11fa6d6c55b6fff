import type { Doc } from '#model/request.ts'
import type { View } from './types.ts'

/** Which fields a view shows; by its id a record can always be found. */
export const showsIn = ({ shows }: View): View['shows'] => shows && ((field) => field === '_id' || shows(field))

/** A record without the fields that its reader may not see. */
export const shown = (doc: Doc, shows: View['shows']): Doc =>
  shows ? Object.fromEntries(Object.entries(doc).filter(([field]) => shows(field))) : doc
