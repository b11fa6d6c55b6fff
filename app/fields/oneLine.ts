/** Fields of one line wrap like longer texts, but take no line breaks. */
export const oneLine = (text: string) => text.replace(/\s+/g, (gap) => (gap.includes('\n') ? ' ' : gap))
