/*
 * For each list that is both in the form's earlier values and in the new content, `mergeList`
 * combines three versions: the earlier one, the one sent, and the one in the locked row. Without
 * such a list, a text `_id` or a row that may be written, the content comes back as it was.
 */
import { allColumns } from '#app/tables.ts'
import { fieldsOf, isList, mergeList } from '#model/lists.ts'
import { SEEN_FIELDS, type Doc, type Filter } from '#model/request.ts'
import { lockRows } from '#cloud/store/index.ts'
import type { Write } from '#cloud/caller/writer.ts'

/** When two users change one list at once, such as the files of a record, the changes of both are stored. */
export async function withMergedLists({ db, datar }: Write, allowed: Filter, content: Doc): Promise<Doc> {
  const { tbname, matchObj = {} } = datar
  // Read from the request itself, because `XiuGai` has already taken `SEEN_FIELDS` out of
  // `content`.
  const before: Doc = (datar.contentObj as Doc)[SEEN_FIELDS] ?? {}
  const columns = allColumns(tbname)
  const lists = columns.flatMap((column) =>
    fieldsOf(column)
      .filter((field) => field in before && field in content && isList(column, before[field], content[field]))
      .map((field) => ({ column, field })),
  )
  if (!lists.length || typeof matchObj._id !== 'string') return content
  const [stored] = await lockRows(db, tbname, { $and: [matchObj, allowed] })
  if (!stored) return content
  const mergedLists = lists.map(({ column, field }) => [
    field,
    mergeList(column, field, { before, mine: content, theirs: stored }),
  ])
  return { ...content, ...Object.fromEntries(mergedLists) }
}
