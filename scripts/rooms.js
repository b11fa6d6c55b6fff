/** A rule for the linter: two rooms (folders) may not import each other, nor several in a circle. */
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, sep } from 'node:path'

/** These files write the values of fields as text. They are a room of their own, which the controls import. */
const READINGS = /^app\/fields\/(.+\/)?(reading|readings|words|onOff|choices)\.ts$/
const TESTS = /\.test\.ts$|\/testing\.ts$/

/** A folder is a room; so are those within `common` and `components`, and each file beside them. */
const roomOf = (file) =>
  READINGS.test(file) ? 'app/fields (readings)' : /^(app\/(common|components)\/|\w+\/)[^/]+/.exec(file)?.[0]

/** The path of an imported file from the top folder; nothing for a package. */
function pathOf(file, name) {
  if (name.startsWith('#')) return name.slice(1)
  return name.startsWith('.') ? join(dirname(file), name).split(sep).join('/') : undefined
}

const IMPORT = /^(?:import|export|\} from)\b[^'"\n]*['"]([^'"\n]+)['"]|\bimport\(\s*['"]([^'"\n]+)['"]/gm

function readNeeds(top) {
  const needs = new Map()
  const files = ['app', 'cloud'].flatMap((house) =>
    readdirSync(join(top, house), { recursive: true }).map((path) => `${house}/${path.split(sep).join('/')}`),
  )
  for (const file of files) {
    if (!/\.(ts|vue)$/.test(file) || TESTS.test(file)) continue
    const room = roomOf(file)
    if (!needs.has(room)) needs.set(room, new Set())
    for (const [, fixed, later] of readFileSync(join(top, file), 'utf8').matchAll(IMPORT)) {
      const other = pathOf(file, fixed ?? later)
      if (other && roomOf(other) !== room) needs.get(room).add(roomOf(other))
    }
  }
  return needs
}

function wayBetween(needs, from, to) {
  // the loop below also goes through the rooms that it adds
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
      const other = typeof source?.value === 'string' && pathOf(file, source.value)
      if (!other || roomOf(other) === roomOf(file)) return
      needs ??= readNeeds(context.cwd)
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
