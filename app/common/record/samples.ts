/** The forms of a new worker and a résumé show sample documents, jobs and accounts. Untouched ones are not stored. */
import type { Doc } from '#model/request.ts'

/**
 * In these fields the sample is usually right: "身份证" as the kind of a document, the worker's name as the holder of
 * his account, "职员" as his last position. The sample is stored if the user has changed another field of the same row.
 */
const USUALLY_RIGHT = ['name', 'usName', 'positionName']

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
