/** A rule for the linter: two rooms may not need each other, nor several in a circle. It finds the rooms by itself. */
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, sep } from 'node:path'

/** In the folder of a column type these files write its values as text. They are a room that the controls need. */
const READINGS = /^app\/fields\/(.+\/)?(reading|readings|words|onOff|choices|numeral)\.ts$/
const TESTS = /\.test\.ts$|\/testing\.ts$/

/** A folder is a room; so are those within `common` and `components`, and each file beside them. */
const roomOf = (file) =>
  READINGS.test(file) ? 'app/fields (readings)' : /^(app\/(common|components)\/|\w+\/)[^/]+/.exec(file)?.[0]

/** The file that an import names, from the top of the house. */
function target(file, name) {
  if (name.startsWith('#')) return name.slice(1)
  return name.startsWith('.') ? join(dirname(file), name).split(sep).join('/') : undefined
}

const IMPORT = /^(?:import|export|\} from)\b[^'"\n]*['"]([^'"\n]+)['"]|\bimport\(\s*['"]([^'"\n]+)['"]/gm

/** Which rooms each room needs. */
function readHouse(top) {
  const needs = new Map()
  const files = ['app', 'cloud'].flatMap((house) =>
    readdirSync(join(top, house), { recursive: true }).map((path) => `${house}/${path.split(sep).join('/')}`),
  )
  for (const file of files) {
    if (!/\.(ts|vue)$/.test(file) || TESTS.test(file)) continue
    const room = roomOf(file)
    if (!needs.has(room)) needs.set(room, new Set())
    for (const [, fixed, later] of readFileSync(join(top, file), 'utf8').matchAll(IMPORT)) {
      const other = target(file, fixed ?? later)
      if (other && roomOf(other) !== room) needs.get(room).add(roomOf(other))
    }
  }
  return needs
}

/** The rooms on the way from one to another, or nothing. */
function wayBetween(needs, from, to) {
  const before = new Map([[from, undefined]])
  for (const room of before.keys()) {
    if (room === to) {
      const way = []
      for (let step = to; step; step = before.get(step)) way.unshift(step)
      return way
    }
    for (const next of needs.get(room) ?? []) if (!before.has(next)) before.set(next, room)
  }
  return undefined
}

let needs

const oneWay = {
  meta: { type: 'problem', schema: [] },
  create(context) {
    const file = relative(context.cwd, context.filename).split(sep).join('/')
    if (TESTS.test(file)) return {}
    const check = ({ source }) => {
      const other = typeof source?.value === 'string' && target(file, source.value)
      if (!other || roomOf(other) === roomOf(file)) return
      needs ??= readHouse(context.cwd)
      const back = wayBetween(needs, roomOf(other), roomOf(file))
      if (back) context.report({ node: source, message: `a circle of rooms: ${[roomOf(file), ...back].join(' → ')}` })
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    }
  },
}

export default { rules: { 'one-way': oneWay } }
