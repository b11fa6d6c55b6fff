/** Forms suggest a firm's full name, which ends like this. Until a user types another one, the firm has none. */
const FIRM = '有限公司'

/** What the form of a contact makes of his short name. */
export const sampleName = (short = '') => short + FIRM

/** The full name that a user has typed, if any; `short` is the short name of a contact. */
export const typedName = (full: unknown, short = ''): string =>
  [sampleName(), sampleName(short)].includes(String(full ?? '')) ? '' : String(full ?? '')
