const AT_A_GLANCE = 10

/** Names the first ten of these words. If there are more, it also tells their number: "纸、笔等12种". */
export const listed = (words: string[], unit?: string) =>
  words.slice(0, AT_A_GLANCE).join('、') + (words.length > AT_A_GLANCE ? `等${unit ? words.length + unit : ''}` : '')
