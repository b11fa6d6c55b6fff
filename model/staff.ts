/** App and server add `withPositions` to a request for staff: each worker then comes with position and wage scheme. */
import type { Doc, Lookup, Projection } from './request.ts'

const keep = (...fields: string[]): Projection => Object.fromEntries(fields.map((field) => [field, 1]))
const first = (list: string) => ({ $arrayElemAt: [list, 0] })
const join = (from: string, localField: string, foreignField: string, as: string): Lookup => ({
  from,
  localField,
  foreignField,
  as,
})

const person = [
  'gid',
  'images',
  'name',
  'state',
  'structure',
  'position',
  'jobNum',
  'residence',
  'telphone',
  'city',
  'up_time',
  'register_date',
]

const joins: [Lookup, Projection][] = [
  [join('T_position', 'position_fid', '_id', 'quote'), { ...keep(...person), position_fid: first('$quote') }],
  [
    join('T_wage', 'position_fid.wage_fid', '_id', 'quote1'),
    {
      ...keep(...person, 'position_fid'),
      wage_fid: first('$quote1'),
      attendance_fids: '$position_fid.attendance_fids',
    },
  ],
  [
    join('T_wageDetail', 'wage_fid._id', 'sid', 'detail'),
    keep(...person, 'position_fid', 'wage_fid', 'detail', 'attendance_fids'),
  ],
  [
    join('T_otherWage', 'detail.productId', '_id', 'quote2'),
    {
      ...keep(...person, 'position_fid', 'wage_fid', 'attendance_fids', 'att_fid'),
      otherWage: '$quote2',
    },
  ],
]

export const withPositions = {
  lookArr: joins.map(([lookup]) => lookup),
  proArr: joins.map(([, projection]) => projection),
}

/** A worker who was entered twice has several staff records. The one that says “在职” counts, or else the first. */
export const currentJob = (records: Doc[]): Doc | undefined =>
  records.find(({ state }) => String(state) === '1') ?? records[0]

/**
 * A position can have at most this many shifts. To reckon wages, the server compares every shift with each day of each
 * worker, which takes long.
 */
export const MOST_SHIFTS = 20

export const shiftsOf = ({ attendance_fids }: { attendance_fids?: unknown }) =>
  ([attendance_fids || []].flat() as string[]).slice(0, MOST_SHIFTS)
