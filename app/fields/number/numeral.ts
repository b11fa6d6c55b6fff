const GROUPED = /^[-+]?\d{1,3}(,\d{3})+(\.\d*)?$/

/** Digits and points as any keyboard gives them; the commas of a pasted 1,000.5 only group its digits. */
export function asNumeral(text: string) {
  const plain = text.normalize('NFKC').trim()
  return GROUPED.test(plain) ? plain.replaceAll(',', '') : plain.replace(/[。,]/g, '.')
}
