import type { Datar } from '#model/request.ts'
import type { Source } from './collections.ts'
import { expression, numberOf } from './expression.ts'
import { partsOf } from './path.ts'
import { valueWithinTimeLimit } from './time-limit.ts'
import { joined, sql } from './sql.ts'
import { Refusal, type Sql } from './types.ts'

/** Whether a request asks for groups of records. */
export const isGrouped = ({ groupColName, pushObj }: Datar) =>
  Boolean(groupColName || Object.keys(pushObj ?? {}).length)

/** Selects one row for each group. For sorting, the row has the `register_date` of the group's newest record. */
export function groups(datar: Datar, source: Source, condition: Sql, page = sql``): Sql {
  const { key, fields } = datar.groupColName ? collected(datar) : totals(datar)
  // this limit is just below that of `jsonb_build_object`, which takes fifty fields
  if (fields.length > 49) throw new Refusal('汇总过多', 400)
  const output = fields.map(([name, value]) => sql`${name}::text, ${value(source.shows)}`)
  return sql`
    select jsonb_build_object(${joined(output, ', ')}) || jsonb_build_object('_id', key) as doc,
      max(register_date) as register_date, (key #>> '{}') collate "C" as _id
    from (
      select doc, register_date, _id, coalesce(${valueWithinTimeLimit(expression(key).inSql(source.shows))}, 'null') as key
      from ${source.table} where ${condition} ${page}
    ) as record
    group by key`
}

type Accumulated = [name: string, value: (shows: Source['shows']) => Sql]

/** "ChaXunFL": for each value of a field, `students` lists its records. The app itself never sends this request. */
function collected({ groupColName, pushObj }: Datar): { key: string; fields: Accumulated[] } {
  partsOf(groupColName)
  return { key: `$${groupColName}`, fields: [['students', accumulators.get('$push')!(pushObj ?? {})]] }
}

/** "ChaXunFLSUM": the totals of each group. Without a key all records are one group. */
function totals({ pushObj }: Datar): { key: unknown; fields: Accumulated[] } {
  const { _id: key = null, ...outputs } = pushObj ?? {}
  return {
    key,
    fields: Object.entries(outputs).map(([name, source]) => {
      const [[operator, argument] = ['']] = Object.entries(source ?? {})
      const accumulator = accumulators.get(operator)
      if (!accumulator) throw new Refusal(`未知的汇总 ${name.slice(0, 60)}`, 400)
      return [name, accumulator(argument)]
    }),
  }
}

const oldestFirst = sql`order by register_date nulls first, _id`
const newestFirst = sql`order by register_date desc nulls last, _id desc`

const accumulators = new Map<string, (argument: unknown) => Accumulated[1]>(
  Object.entries({
    $sum: (_, number) => sql`coalesce(sum(${number}), 0)`,
    $first: (value) => sql`(array_agg(${value} ${oldestFirst}))[1]`,
    $last: (value) => sql`(array_agg(${value} ${newestFirst}))[1]`,
    $push: (value) => sql`jsonb_agg(${value} ${oldestFirst})`,
    $min: (value, number) => extreme(sql`min`, value, number),
    $max: (value, number) => extreme(sql`max`, value, number),
  } satisfies Record<string, (value: Sql, number: Sql) => Sql>).map(([name, write]) => [
    name,
    (argument) => {
      const value = expression(argument)
      return (shows) => write(valueWithinTimeLimit(value.inSql(shows)), valueWithinTimeLimit(numberOf(value, shows)))
    },
  ]),
)

/** The greatest or smallest number of a group. If it has no numbers, the greatest or smallest text. */
const extreme = (which: Sql, value: Sql, number: Sql) => sql`
  coalesce(to_jsonb(${which}(${number})), to_jsonb(${which}(nullif(${value} #>> '{}', '') collate "C")))`
