/** Forms begin with a firm's full name, or with a part of it: where nobody has typed another one, the firm has none. */
const FIRM = '有限公司'

/** What the form of a contact makes of his short name. */
export const sampleName = (short = '') => short + FIRM

/** The full name that somebody has typed, if any; that of a contact comes with his short one. */
export const typedName = (full: unknown, short = ''): string =>
  [sampleName(), sampleName(short)].includes(String(full ?? '')) ? '' : String(full ?? '')
