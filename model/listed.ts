const AT_A_GLANCE = 10

/** As many as one reads at a glance; `unit` says of what there are how many. */
export const listed = (words: string[], unit?: string) =>
  words.slice(0, AT_A_GLANCE).join('、') + (words.length > AT_A_GLANCE ? `等${unit ? words.length + unit : ''}` : '')
