/** Forms suggest a full name with this ending. The name counts as empty until the user changes it. */
const FIRM = '有限公司'

export const sampleName = (short = '') => short + FIRM

/** For places that must not show the suggestion, such as paper and shared pages: there it becomes an empty text. */
export const nameUnlessSample = (full: unknown, short = ''): string =>
  [sampleName(), sampleName(short)].includes(String(full ?? '')) ? '' : String(full ?? '')
