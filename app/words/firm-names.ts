/** Forms suggest a full name with this ending. It counts as empty until the user types another one. */
const FIRM = '有限公司'

/** The full name that the form of a contact suggests. */
export const sampleName = (short = '') => short + FIRM

/** Returns an empty text if the form still holds the suggestion. */
export const typedName = (full: unknown, short = ''): string =>
  [sampleName(), sampleName(short)].includes(String(full ?? '')) ? '' : String(full ?? '')
