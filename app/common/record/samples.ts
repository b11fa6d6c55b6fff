import type { Doc } from '#model/request.ts'

/** These samples repeat the name that the user has typed: where he has filled in the rest of a row, they are right. */
const REPEAT_HIS_NAME = ['name', 'usName']

/** The form of a new worker shows sample papers and accounts: takes out those that the user has left untouched. */
export function dropSamples(record: Doc, samples: Record<string, Doc[]> = {}) {
  for (const [field, [sample = {}]] of Object.entries(samples)) {
    const keys = Object.keys(sample)
    const isUntouched = (row: Doc, key: string) => !row[key] || row[key] === sample[key]
    const rows: Doc[] = [record[field] || []].flat().filter((row) => !keys.every((key) => isUntouched(row, key)))
    record[field] = rows.map((row) => {
      const invented = keys.filter((key) => isUntouched(row, key) && !REPEAT_HIS_NAME.includes(key))
      return { ...row, ...Object.fromEntries(invented.map((key) => [key, ''])) }
    })
  }
}
