/** Refuses names and numbers that another record of the company has already, in columns where none may repeat. */
import { placeOf } from '#app/tables.ts'
import { isBlank } from '#model/check/record.ts'
import { repeatMessage, asStored } from '#model/numbers.ts'
import type { Doc, Filter } from '#model/request.ts'
import { find, Refusal, type Database } from '#cloud/store/index.ts'
import { waitForTurn } from './turn.ts'

const columnsOf = (tbname: string) =>
  (placeOf(tbname)?.data.tb_options?.columns ?? []).filter(({ funs }) =>
    funs?.some(({ name }) => name === 'isNoRepeat'),
  )

/**
 * Called after a write, with only the values that it has changed. Two old records may have the same name already: the
 * user can still change their telephone numbers, for example.
 */
export async function refuseRepeats(tx: Database, tbname: string, records: Doc[]) {
  const reasons = new Set<string>()
  for (const column of columnsOf(tbname)) {
    const { id } = column
    const filledRecords = records.filter((record) => !isBlank(record[id]))
    for (const gid of new Set(filledRecords.map((record) => record.gid))) {
      const typedValues = filledRecords.filter((record) => record.gid === gid).map((record) => record[id])
      await waitForTurn(tx, tbname, gid)
      const values = typedValues.map((value) => asStored(column, value))
      const [storedValues, repeatedValues] = [new Set<string>(), new Set<string>()]
      for (const record of await find(tx, tbname, { gid, [id]: { $in: values } }, { fields: [id] })) {
        const value = String(asStored(column, record[id]))
        if (storedValues.has(value)) repeatedValues.add(value)
        else storedValues.add(value)
      }
      for (const value of typedValues)
        if (repeatedValues.has(String(asStored(column, value)))) reasons.add(repeatMessage(column, value))
    }
  }
  // a user who has pasted a long list reads all repeated values at once
  if (reasons.size) throw new Refusal([...reasons].join('\n'), 409)
}

/** Finds records that get a new value in a column where none may repeat. Returns their ids with that value. */
export async function changesOfUnique(tx: Database, tbname: string, matching: Filter, content: Doc): Promise<Doc[]> {
  const changedRecords: Doc[] = []
  for (const { id } of columnsOf(tbname)) {
    if (isBlank(content[id])) continue
    const differing = { $and: [matching, { [id]: { $ne: content[id] } }] }
    const others = await find(tx, tbname, differing, { fields: ['_id', 'gid'] })
    changedRecords.push(...others.map(({ _id, gid }) => ({ _id, gid, [id]: content[id] })))
  }
  return changedRecords
}
