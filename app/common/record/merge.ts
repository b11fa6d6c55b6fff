/** Puts what the user has typed (`mine`) onto the version that a colleague has saved meanwhile (`theirs`). */
import { fieldsOf, mergeList, type Versions } from '#model/lists.ts'
import { SAVE_KEY } from '#model/posting.ts'
import { lateSaveKeys, CORRECTS_KEY, RECORD_KEY, type Doc } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import { LINE_KEY, linesOf, removedFrom, REMOVED_KEY } from '#model/voucher.ts'
import { textOf } from '#app/fields/readings.ts'
import { isAlike, isChangeable } from './record.ts'

export type { Versions }

interface Merged {
  record: Doc
  /** A text for each field that both users have changed, such as "数量：您的是“5”，对方的是“6”". */
  conflicts: string[]
}

export function merge({ before, mine, theirs }: Versions, columns: Column[], lineColumns: Column[] = []): Merged {
  const { record, conflicts } = mergeFields({ before, mine, theirs }, columns)
  if (!Array.isArray(theirs.detail)) return { record, conflicts }
  const removed = removedFrom(mine)
  if (removed.length) record[REMOVED_KEY] = removed
  const lateSaves = lateSaveKeys(mine)
  if (lateSaves.length) record[CORRECTS_KEY] = lateSaves
  const linesBefore = new Map(linesOf(before).map((line) => [line._id, line]))
  const myLines = new Map(linesOf(mine).map((line) => [line._id || line[RECORD_KEY] || line, line]))
  // an unanswered save may have stored new lines, which the user has changed or removed since
  const storedKeys = new Set(linesOf(theirs).flatMap((line) => line[LINE_KEY] ?? []))
  const stored = linesOf(theirs).flatMap((line, at) => {
    const [lineBefore, myLine] = myLines.has(line._id)
      ? [linesBefore.get(line._id), myLines.get(line._id)]
      : [{}, myLines.get(line[LINE_KEY])]
    if (removed.includes(line._id) || (!myLine && lateSaves.includes(line[SAVE_KEY]))) return []
    if (!lineBefore || !myLine) return line
    const merged = mergeFields({ before: lineBefore, mine: myLine, theirs: line }, lineColumns)
    conflicts.push(...merged.conflicts.map((text) => `第${at + 1}项 ${text}`))
    return merged.record
  })
  // a line that the colleague has removed stays away, and the user is told what he had typed there
  const theirIds = new Set(linesOf(theirs).map(({ _id }) => _id))
  for (const [at, line] of linesOf(mine).entries())
    if (line._id && !theirIds.has(line._id))
      conflicts.push(...typedOn(line, linesBefore.get(line._id), lineColumns, at))
  record.detail = [...stored, ...linesOf(mine).filter((line) => !line._id && !storedKeys.has(line[RECORD_KEY]))]
  return { record, conflicts }
}

function typedOn(line: Doc, before: Doc = {}, columns: Column[], at: number): string[] {
  const typed = columns.filter(
    ({ id, readOnly, hidden }) => !readOnly && !hidden && id in line && !isSame(line[id], before[id]),
  )
  const name = (line.productId as Doc | undefined)?.name || line.name || ''
  return typed.map(
    (column) => `第${at + 1}项${name} ${column.title}：您的是“${textOf(line[column.id], column)}”，对方已删除该项`,
  )
}

function mergeFields(versions: Versions, columns: Column[]): Merged {
  const { before, mine, theirs } = versions
  const record: Doc = { ...theirs }
  const conflicts: string[] = []
  for (const column of columns.filter((one) => isChangeable(one) && one.type !== 'cardArray')) {
    const { id, title, hidden } = column
    // a customer's name and his id, for example, stay together: both come from `mine`, or both from `theirs`
    const fields = fieldsOf(column).filter((field) => field in mine)
    const equalsMine = (other: Doc) => fields.every((field) => isSame(mine[field], other[field]))
    if (equalsMine(before) || equalsMine(theirs)) continue
    const isTheirs = fields.some((field) => !isSame(theirs[field], before[field]))
    const joinedLists = fields.map((field) => mergeList(column, field, versions))
    for (const [at, field] of fields.entries()) record[field] = joinedLists[at] ?? mine[field]
    if (isTheirs && joinedLists[0] === undefined && !hidden && !isSame(theirs[id], mine[id]))
      conflicts.push(`${title}：您的是“${textOf(mine[id], column)}”，对方的是“${textOf(theirs[id], column)}”`)
  }
  return { record, conflicts }
}

/** Compares goods on a line by their ids, since their stock may have changed. */
const idOf = (value: unknown) => (value as Doc | undefined)?._id ?? value
const isSame = (one: unknown, other: unknown) => isAlike(idOf(one), idOf(other))
