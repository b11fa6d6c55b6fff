const AT_A_GLANCE = 10

/** The first ten words, and of more than that their number, with its `unit`. */
export const listed = (words: string[], unit?: string) =>
  words.slice(0, AT_A_GLANCE).join('、') + (words.length > AT_A_GLANCE ? `等${unit ? words.length + unit : ''}` : '')
