import type { Doc } from '#model/request.ts'

/**
 * If the user types into a row of samples, two of them are stored with what he has typed: the kind of a paper, such as
 * "身份证", and the owner of an account. They are usually right.
 */
const FILLED_WITH_NAME = ['name', 'usName']

/** The forms of a new worker and a résumé show sample papers and accounts. Untouched ones are not stored. */
export function dropSamples(record: Doc, samples: Record<string, Doc[]> = {}) {
  for (const [field, [sample = {}]] of Object.entries(samples)) {
    const keys = Object.keys(sample)
    const isUntouched = (row: Doc, key: string) => !row[key] || row[key] === sample[key]
    const rows: Doc[] = [record[field] || []].flat().filter((row) => !keys.every((key) => isUntouched(row, key)))
    record[field] = rows.map((row) => {
      const samplesLeft = keys.filter((key) => isUntouched(row, key) && !FILLED_WITH_NAME.includes(key))
      return { ...row, ...Object.fromEntries(samplesLeft.map((key) => [key, ''])) }
    })
  }
}
