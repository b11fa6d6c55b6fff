import type { Doc } from '#model/request.ts'

/** These values stay in a row in which the user has typed something; other samples there go. */
const TRUE = ['name', 'usName']

/** Takes the samples that showed the user what belongs where out of a new record; there is one row for each list. */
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
