/** Finds what combo boxes of a spreadsheet page offer, and the records that typed or pasted names stand for. */
import { ownerOf } from '#app/common/data/owner.ts'
import type { Doc, Filter, ZsgcResult } from '#model/request.ts'
import type { Column } from '#model/table.ts'
import type { PageData } from '#app/common/data/com.ts'
import { settings } from '#app/common/data/settings.ts'
import { like, apartOrTogether, wordsIn } from '#app/common/request/search-text.ts'
import { NOTHING_TO_TELL } from '#app/common/request/failure.ts'
import { rowsOf } from '#app/common/request/request.ts'
import { call, read } from '#app/kit/cloud.ts'
import { prepareColumns } from '../edit-master/lookups.ts'
import { shownField } from '../type-master/lookups.ts'

export interface Item {
  value: string
  text: string
  /** The id of the record; empty when the item is only a text. */
  id: string
  group?: string
  name?: string
  image?: string
  color?: string
  /** No record has this name: choosing the item opens the form for a new one. */
  adds?: string
}

export const isComboBox = ({ type }: Column) => type === 'autocomplete' || type === 'dropdown'

/** The column takes only names of records, such as customers or departments: the user picks one, or pastes its name. */
export const takesOnlyRecords = ({ type, selTbname, selisEdit }: Column) =>
  type === 'selSupplier' && Boolean(selTbname) && !selisEdit

const toItem = (entry: unknown): Item => {
  const {
    value = '',
    text = value,
    id = '',
    ...more
  } = typeof entry === 'object' && entry ? (entry as Doc) : { value: entry }
  return { ...more, value: String(value), text: String(text), id }
}

/** Combo boxes that search a table get the table's fields, a hint for the user, and the page that adds a record. */
export function prepareLookups(fa: PageData) {
  const columns = fa.tb_options!.columns.filter((column) => isComboBox(column) && column.datar)
  prepareColumns({ ...fa, tb_options: { ...fa.tb_options!, columns } })
}

/** The values of the column, then the found records. A value that names a found record is offered once, with its id. */
export function itemsOf({ source = [] }: Column, found: Item[] = []): Item[] {
  const columnValues = source.map(toItem).filter(({ value }) => value.trim())
  return [...new Map([...columnValues, ...found].map((one) => [one.value, one])).values()]
}

export async function itemsForAnyColumn(): Promise<Item[]> {
  const reply = await read(`${settings.httpUrl}/get_label`).catch(() => undefined)
  return Object.values(reply?.data ?? {}).map(toItem)
}

/** Returns undefined if the server does not answer, or refuses. */
export async function search(fa: PageData, column: Column, text: string): Promise<Item[] | undefined> {
  const datar = column.datar!
  const words = wordsIn(text).filter(Boolean)
  const matchObj = { ...filterFor(column, words), ...ownerOf(fa) }
  const request = { M_action: 'ChaXun', page: 1, pageSize: 20, ...datar, matchObj }
  const reply = await call<ZsgcResult>('ZSGC', request).catch(() => undefined)
  if (!reply) return undefined
  const rows = reply.data?.data ?? []
  if (!rows.length && text.trim()) return [offerToAdd(text.trim())]
  const field = shownField(column)
  return rows
    .map((row) => ('value' in row ? toItem(row) : toItem({ value: row[field], id: row._id })))
    .filter(({ value }) => value)
}

/** The answers to searches for names, kept for a moment: many cells of a pasted column have the same name. */
const nameSearches = new Map<string, Promise<string>>()

const keyOf = (fa: PageData, { id }: Column, text: unknown) => JSON.stringify([fa.tbname, id, text])

/** Returns an empty text if no record has this name, or if several have it. Fails if the server does not answer. */
export function idByName(fa: PageData, column: Column, text: unknown): Promise<string> {
  const key = keyOf(fa, column, text)
  const answer = nameSearches.get(key) ?? findId(fa, column, String(text)).finally(() => nameSearches.delete(key))
  nameSearches.set(key, answer)
  return answer
}

interface Cell {
  x: number
  text: string
}

const NAMES_IN_REQUEST = 200

/** Looks up the pasted names of a column together. The answers are kept until the returned function is called. */
export function lookUpNames(fa: PageData, columns: Column[], cells: Cell[]): () => void {
  const keptKeys: string[] = []
  for (const [x, column] of columns.entries()) {
    const names = [...new Set(cells.flatMap((cell) => (cell.x === x && cell.text ? [cell.text] : [])))]
    const nameField = names.length > 1 ? nameFieldOf(column) : undefined
    if (!nameField) continue
    for (let at = 0; at < names.length; at += NAMES_IN_REQUEST) {
      const some = names.slice(at, at + NAMES_IN_REQUEST)
      const found = recordsByName(fa, nameField, some)
      for (const name of some) {
        const key = keyOf(fa, column, name)
        const answer = found.then((rows) => idIfUnique(rows.filter(({ value }) => value === name)))
        // If a check refuses the pasted name, no cell waits for this answer. A failed search is then no error.
        answer.catch(() => {})
        nameSearches.set(key, answer)
        keptKeys.push(key)
      }
    }
  }
  return () => keptKeys.forEach((key) => nameSearches.delete(key))
}

function nameFieldOf(column: Column): [tbname: string, field: string] | undefined {
  if (takesOnlyRecords(column)) return [column.selTbname!, (column.selColNames as string[])[0]!]
  const { datar } = column
  if (!isComboBox(column) || !datar || Object.keys(datar.matchObj ?? {}).length) return undefined
  return [datar.tbname!, shownField(column)]
}

async function findId(fa: PageData, column: Column, text: string): Promise<string> {
  const name = nameFieldOf(column)
  if (!text || !(name || column.datar)) return ''
  const found = name ? await recordsByName(fa, name, [text]) : await search(fa, column, text)
  // without an answer from the server it is unknown whether there is such a record
  if (!found) throw NOTHING_TO_TELL
  return idIfUnique(found.filter(({ value }) => value === text))
}

/** Of several records with the same name, any could be the wrong one. */
const idIfUnique = (meant: Item[]) => (meant.length === 1 ? meant[0]!.id : '')

async function recordsByName(fa: PageData, [tbname, field]: [string, string], names: string[]): Promise<Item[]> {
  const matchObj = { [field]: { $in: names }, ...ownerOf(fa) }
  const rows = await rowsOf({ tbname, matchObj, projectObj: { [field]: 1 }, pageSize: 20 * names.length })
  return rows.map((row) => toItem({ value: row[field], id: row._id }))
}

const offerToAdd = (text: string): Item => {
  const told = `没有 ${text} 的记录，点击添加！`
  return { group: 'AAA', name: text, text: told, value: told, id: '', adds: text }
}

/**
 * Column settings may have search patterns (`$regex`): the first typed word goes into the first one, and so on.
 * Without patterns, the first word searches the first field in `colArr`, and so on.
 */
function filterFor({ datar, colArr }: Column, words: string[]): Filter {
  const filter = datar!.matchObj ?? {}
  const patternKeys = Object.keys(filter).filter((key) => {
    if (typeof filter[key] === 'string') filter[key] = pattern(filter[key]) ?? filter[key]
    return typeof filter[key] === 'object' && filter[key] !== null && '$regex' in filter[key]
  })
  // the column keeps its filter: a pattern that gets no new word still has the word of the last search
  patternKeys.slice(0, words.length).forEach((key, k) => (filter[key] = like(words[k]!)))
  if (patternKeys.length) return filter
  const fields = colArr?.[1] ?? []
  if (!fields[0]) return filter
  const placed = Object.fromEntries(words.slice(0, fields.length).map((word, k) => [fields[k], like(word)]))
  return { ...filter, ...apartOrTogether(words.join(' '), placed, fields[0]) }
}

/** Stored column settings may hold a pattern as the text "{$regex: '',$options: '$i'}". */
export function pattern(text: string): Filter | undefined {
  const pairs = [...text.matchAll(/(?:^|[^$\w])([$\w]+)\s*:\s*(?:'([^']*)'|"([^"]*)")/g)]
  if (!/^\s*\{.*\}\s*$/s.test(text) || !pairs.length) return undefined
  return Object.fromEntries(pairs.map(([, key, single, double]) => [key, single ?? double ?? '']))
}
