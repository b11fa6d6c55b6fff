/** How Chinese text reads in Latin letters, character by character. The readings weigh a lot: they load when asked for. */
type Read = (character: string) => string

let read: Read | undefined
let loading: Promise<void> | undefined

/** Called before numbers are made: their initials need the readings. */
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

/** Does the work at once when the readings are loaded, else loads them first. */
export const withPinyin = <T>(work: () => T): T | Promise<T> => (read ? work() : loadPinyin().then(work))

/** 财务部 gives CaiWuBu. Latin letters and digits stay; what has no reading is dropped. */
export const pinyinOf = (text: unknown) =>
  [...String(text ?? '')]
    .map((character) => (/[A-Za-z0-9]/.test(character) ? character : readingOf(character)))
    .join('')

/** 财务部 gives CWB. */
export const initialsOf = (text: unknown) => pinyinOf(text).replace(/[^A-Z]/g, '')

/** A character's reading with a capital letter in front; empty when it has none. */
export function readingOf(character: string) {
  if (!read) throw new Error('pinyin is not loaded')
  const reading = read(character)
  return /^[a-z]+$/.test(reading) && reading !== character ? reading[0]!.toUpperCase() + reading.slice(1) : ''
}
