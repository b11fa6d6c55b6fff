const AT_A_GLANCE = 10

/** Names the first ten words. If there are more, the text ends with "等12种", or only with "等" if no `unit` is given. */
export const listed = (words: string[], unit?: string) =>
  words.slice(0, AT_A_GLANCE).join('、') + (words.length > AT_A_GLANCE ? `等${unit ? words.length + unit : ''}` : '')
