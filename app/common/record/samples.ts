import type { Doc } from '#model/request.ts'

/**
 * These samples are usually right: the kind of a document, such as "身份证", the worker's name as the holder of his
 * account, and his last position, "职员". They are stored if the user has changed something else in their row.
 */
const USUALLY_RIGHT = ['name', 'usName', 'positionName']

/** The forms of a new worker and a résumé show sample documents and accounts. Untouched ones are not stored. */
export function dropSamples(record: Doc, samples: Record<string, Doc[]> = {}) {
  for (const [field, [sample = {}]] of Object.entries(samples)) {
    const keys = Object.keys(sample)
    const isUntouched = (row: Doc, key: string) => !row[key] || row[key] === sample[key]
    const rows: Doc[] = [record[field] || []].flat().filter((row) => !keys.every((key) => isUntouched(row, key)))
    record[field] = rows.map((row) => {
      const samplesLeft = keys.filter((key) => isUntouched(row, key) && !USUALLY_RIGHT.includes(key))
      return { ...row, ...Object.fromEntries(samplesLeft.map((key) => [key, ''])) }
    })
  }
}
