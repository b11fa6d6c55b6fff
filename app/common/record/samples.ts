import type { Doc } from '#model/request.ts'

/** These samples repeat the name that the user has typed: they stay in a row in which he has typed something else. */
const TRUE = ['name', 'usName']

/** Before a new record is saved: takes out the samples that the form had filled in to show what belongs where. */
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
