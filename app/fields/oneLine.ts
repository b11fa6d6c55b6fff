/** Fields of one line wrap like longer texts; what is typed or pasted into them has no line breaks. */
export const oneLine = (text: string) => text.replace(/\s+/g, (gap) => (gap.includes('\n') ? ' ' : gap))
