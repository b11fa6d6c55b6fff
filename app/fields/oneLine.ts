/** Turns the line breaks of a pasted text into spaces. */
export const oneLine = (text: string) => text.replace(/\s+/g, (gap) => (gap.includes('\n') ? ' ' : gap))
