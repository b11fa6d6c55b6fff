import type { Doc } from '#model/request.ts'

/** What a row is about, and whose it is, goes with what its user has typed; the rest he would have put right. */
const TRUE = ['name', 'usName']

/** Takes out of a new record what was only to show its user what belongs where. `samples` have one row for each list. */
export function dropSamples(record: Doc, samples: Record<string, Doc[]> = {}) {
  for (const [field, [sample = {}]] of Object.entries(samples)) {
    const keys = Object.keys(sample)
    const isUntouched = (row: Doc, key: string) => !row[key] || row[key] === sample[key]
    const rows: Doc[] = [record[field] || []].flat().filter((row) => !keys.every((key) => isUntouched(row, key)))
    record[field] = rows.map((row) => {
      const invented = keys.filter((key) => isUntouched(row, key) && !TRUE.includes(key))
      return { ...row, ...Object.fromEntries(invented.map((key) => [key, ''])) }
    })
  }
}
