/** Somebody else may have put something into a list since its form was opened, or taken something out. */
import { placesOf } from '#app/tables.ts'
import { mergeLists } from '#model/lists.ts'
import { SEEN_FIELDS, type Doc, type Filter } from '#model/request.ts'
import { lockRows } from '#cloud/store/index.ts'
import type { Write } from '#cloud/caller/writer.ts'

/** The change with lists as they are after both have changed them; what its form has seen of them tells who did what. */
export async function withOthers({ db, datar }: Write, rows: Filter, content: Doc): Promise<Doc> {
  const { tbname, matchObj = {} } = datar
  const seen: Doc = (datar.contentObj as Doc)[SEEN_FIELDS] ?? {}
  const lists = Object.keys(seen).filter((field) => field in content && kindOf(tbname, field, seen[field]))
  if (!lists.length || typeof matchObj._id !== 'string') return content
  const [record] = await lockRows(db, tbname, { $and: [matchObj, rows] })
  if (!record) return content
  const merged = lists.map((field) => {
    const { read, write } = kindOf(tbname, field, seen[field])!
    const [before, mine, theirs] = [seen[field], content[field], record[field]].map(read)
    return [field, write(mergeLists(before!, mine!, theirs!))] as const
  })
  return { ...content, ...Object.fromEntries(merged) }
}

interface Kind {
  read: (value: unknown) => unknown[]
  write: (list: unknown[]) => unknown
}

const list: Kind = { read: (value) => (Array.isArray(value) ? value : []), write: (all) => all }
/** The names of several picked records, beside the list of their ids. */
const names: Kind = {
  read: (value) => (value && typeof value === 'string' ? value.split(',') : []),
  write: (all) => all.join(','),
}

function kindOf(tbname: string, field: string, seen: unknown): Kind | undefined {
  if (Array.isArray(seen)) return list
  const columns = placesOf(tbname).flatMap(({ data }) => data.tb_options?.columns ?? [])
  return columns.some(({ id, type }) => id === field && type === 'selSupplierArr') ? names : undefined
}
