/** A rule for the linter: rooms (folders) may not import each other in a circle, be it of two rooms or of more. */
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, sep } from 'node:path'

/**
 * These files turn stored values into the texts that users read. They are a room of their own: `app/common` imports
 * them, and the controls beside them import `app/common`.
 */
const READINGS = /^app\/fields\/(.+\/)?(reading|readings|words|onOff|choices)\.ts$/
const TESTS = /\.test\.ts$|\/testing\.ts$/

/** A room is a folder or file on the top level of `app`, `cloud`, `model`, `app/common` or `app/components`. */
const roomOf = (file) =>
  READINGS.test(file) ? 'app/fields (readings)' : /^(app\/(common|components)\/|\w+\/)[^/]+/.exec(file)?.[0]

/** Returns where an imported file lies, such as `app/kit/bus.ts`, or `undefined` for a package. */
function pathOf(file, name) {
  if (name.startsWith('#')) return name.slice(1)
  return name.startsWith('.') ? join(dirname(file), name).split(sep).join('/') : undefined
}

const IMPORT = /^(?:import|export|\} from)\b[^'"\n]*['"]([^'"\n]+)['"]|\bimport\(\s*['"]([^'"\n]+)['"]/gm

function readImports(top) {
  const importsOfRooms = new Map()
  const files = ['app', 'cloud'].flatMap((house) =>
    readdirSync(join(top, house), { recursive: true }).map((path) => `${house}/${path.split(sep).join('/')}`),
  )
  for (const file of files) {
    if (!/\.(ts|vue)$/.test(file) || TESTS.test(file)) continue
    const room = roomOf(file)
    if (!importsOfRooms.has(room)) importsOfRooms.set(room, new Set())
    for (const [, fixed, later] of readFileSync(join(top, file), 'utf8').matchAll(IMPORT)) {
      const other = pathOf(file, fixed ?? later)
      if (other && roomOf(other) !== room) importsOfRooms.get(room).add(roomOf(other))
    }
  }
  return importsOfRooms
}

function wayBetween(importsOfRooms, from, to) {
  // the loop below also goes through the rooms that it adds
  const previousRoom = new Map([[from, undefined]])
  for (const room of previousRoom.keys()) {
    if (room === to) {
      const way = []
      for (let step = to; step; step = previousRoom.get(step)) way.unshift(step)
      return way
    }
    for (const next of importsOfRooms.get(room) ?? []) if (!previousRoom.has(next)) previousRoom.set(next, room)
  }
  return undefined
}

let importsOfRooms

const oneWay = {
  meta: { type: 'problem', schema: [] },
  create(context) {
    const file = relative(context.cwd, context.filename).split(sep).join('/')
    if (TESTS.test(file)) return {}
    const check = ({ source }) => {
      const other = typeof source?.value === 'string' && pathOf(file, source.value)
      if (!other || roomOf(other) === roomOf(file)) return
      importsOfRooms ??= readImports(context.cwd)
      const back = wayBetween(importsOfRooms, roomOf(other), roomOf(file))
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
