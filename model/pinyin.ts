/** Chinese text in Latin letters, for codes and voucher numbers. The large list of readings is loaded when needed. */
type Read = (character: string) => string

let read: Read | undefined
let loading: Promise<void> | undefined

/** Callers wait for this before they call the functions below, which need the readings. */
export function loadPinyin(): Promise<void> {
  loading ??= import('pinyin-pro').then(
    ({ pinyin }) => {
      read = (character) => pinyin(character, { toneType: 'none', v: true })
    },
    (error) => {
      loading = undefined
      throw error
    },
  )
  return loading
}

export const withPinyin = <T>(work: () => T): T | Promise<T> => (read ? work() : loadPinyin().then(work))

/** 财务部 gives CaiWuBu. Latin letters and digits stay; what has no reading is dropped. */
export const pinyinOf = (text: unknown) =>
  [...String(text ?? '')]
    .map((character) => (/[A-Za-z0-9]/.test(character) ? character : readingOf(character)))
    .join('')

/** 财务部 gives CWB. Of Latin letters only capitals stay. */
export const initialsOf = (text: unknown) => pinyinOf(text).replace(/[^A-Z]/g, '')

/** Returns an empty text if the character has no reading. */
export function readingOf(character: string) {
  if (!read) throw new Error('pinyin is not loaded')
  const reading = read(character)
  return /^[a-z]+$/.test(reading) && reading !== character ? reading[0]!.toUpperCase() + reading.slice(1) : ''
}
