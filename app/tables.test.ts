/*
 * Holds every table description to a set of rules that the type checker can't enforce, such as ids
 * that must match between columns, slots and other tables. Each rule is a function that returns a
 * list of faults, in which empty values stand for places that are in order. One test runs for each
 * rule over all places, drops the empty values and the intended exceptions, and expects nothing to
 * be left.
 */
import { expect, test } from 'vitest'
import { checkNamed } from '#model/check/index.ts'
import type { Column, TableData } from '#model/table.ts'
import { hasPage } from './router.ts'
import { placeOf, places } from './tables.ts'

/** These faults are intended: `T_friend` has two columns `remark`, and some tables use fields that have no column. */
const exceptions = [
  /^T_friend: remark$/,
  /: slot (used|staff)$/,
  /^T_color: slot images$/,
  /^T_salaryDetail: row (staff|reality)$/,
]

const columnsOf = (data?: TableData): Column[] => data?.tb_options?.columns ?? []
const idsOf = (data?: TableData) => columnsOf(data).map((column) => column.id)
/**
 * Returns the second and later occurrences: a, b, a gives a.
 */
const repeated = (names: string[]) => names.filter((name, at) => names.indexOf(name) !== at)
const table = (tbname: unknown) => placeOf(String(tbname))?.data

/**
 * A type is the name of a folder: `/app/fields/city/index.ts` gives `city`.
 */
const types = Object.keys(import.meta.glob('/app/fields/*/index.ts')).map((file) => file.split('/').at(-2))

/**
 * Collects the strings at any depth of a value. It would not end on a value that contains itself.
 */
const texts = (value: unknown): string[] =>
  typeof value === 'string' ? [value] : value && typeof value === 'object' ? Object.values(value).flatMap(texts) : []

/** For each rule, a function that finds the places in a table's description that break the rule. */
const faults: Record<string, (data: TableData) => unknown[]> = {
  'no two columns have the same id': (data) => repeated(idsOf(data)),

  // the form would show a text field instead, and no error
  'each column has a type that exists': (data) =>
    columnsOf(data).map(({ id, type }) => !types.includes(type) && `${id} ${type}`),

  'a card slot shows a column': (data) =>
    (data.tb_options?.listMode ?? [])
      .filter(({ colname }) => colname && !idsOf(data).includes(colname))
      .map(({ colname }) => `slot ${colname}`),

  'a column names only checks that exist, with parameters that these checks take': (data) =>
    columnsOf(data).flatMap(({ id, funs = [] }, at) =>
      funs.map(({ name, param }) => {
        // An unknown check yields an empty list, which the length test below then reports, as it
        // does a check that takes no parameters.
        const takes: string[] = checkNamed(name)?.param ?? []
        // `ind` must be the column's own position, so a column inserted further up shifts the
        // numbers that the later ones need. `codeCnName` must be the title of a column in the same
        // table.
        const right =
          takes.length > 0 &&
          Object.keys(param).every((key) => takes.includes(key)) &&
          (!('ind' in param) || param.ind === at) &&
          (!('codeCnName' in param) || columnsOf(data).some(({ title }) => title === param.codeCnName))
        return !right && `${id} ${name} ${JSON.stringify(param)}`
      }),
    ),

  'lookups, pickers and cards name a described table': (data) =>
    columnsOf(data).flatMap(({ id, datar, selTbname, cardTbname }) =>
      [datar?.tbname, selTbname, cardTbname].map((name) => name !== undefined && !table(name) && `${id} ${name}`),
    ),

  'cards read the name of their table only from fields that exist': (data) =>
    columnsOf(data).map(({ id, cardTbnameIn }) => cardTbnameIn && !idsOf(data).includes(cardTbnameIn) && id),

  'a picker reads only fields that the picked records have': (data) =>
    columnsOf(data).flatMap(({ id, selTbname, selColNames = [] }) =>
      selColNames.map((name) => !idsOf(table(selTbname)).includes(name) && `${id} ${selTbname}.${name}`),
    ),

  'a radio group starts with one of its choices': (data) =>
    columnsOf(data).map(
      ({ id, type, items, defaultVal }) =>
        type === 'radioGroup' &&
        defaultVal &&
        items &&
        !items.some(({ _id }) => String(_id) === String(defaultVal)) &&
        `${id} ${defaultVal}`,
    ),

  'a menu entry counts the records of a described table, and opens a page that exists': (data) => [
    ...Object.values(data.drawerData ?? {})
      .flat()
      .map((entry) => entry?.cardTbname && !table(entry.cardTbname) && `${entry.cnName} ${entry.cardTbname}`),
    ...texts(data)
      .filter((text) => text.startsWith('/pages/'))
      .map((url) => !hasPage(url.slice(1).replace(/\?.*/, '')) && url),
  ],

  'default rows name existing columns, and have a value in each': ({ defaultData = {}, ...data }) => {
    const lists = Object.entries(defaultData)
    // All lists must be as long as the first. `lists[0]` exists whenever this runs, as it is
    // called only for an entry of `lists`.
    const isWhole = (values: unknown[]) => values.length === lists[0]![1].length && !values.includes(undefined)
    return lists.flatMap(([id, values]) => [
      !idsOf(data).includes(id) && `row ${id}`,
      !isWhole(values) && `${values.length} values of ${id}`,
    ])
  },
}

test.each(Object.entries(faults))('%s', (_, find) => {
  const found = places.flatMap(({ route, data }) =>
    find(data)
      .filter(Boolean)
      .map((fault) => `${data.tbname.trim() || route}: ${fault}`),
  )
  expect(found.filter((fault) => !exceptions.some((known) => known.test(fault)))).toEqual([])
})

test('these tests have found the tables', () => {
  // If the glob found no files, `places` would be empty and all the rules above would pass.
  expect(places.length).toBeGreaterThan(50)
})
