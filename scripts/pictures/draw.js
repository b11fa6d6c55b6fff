/** Makes SVG drawings from Tabler's icons. */
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { createRequire } from 'node:module'

/**
 * Node.js finds the package wherever npm has put it; its package.json then marks the folder that
 * holds `icons`.
 */
const library = join(dirname(createRequire(import.meta.url).resolve('@tabler/icons/package.json')), 'icons')

/**
 * The viewBox equals the size, so one unit in `body` is one pixel.
 */
export const svg = (width, height, body) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${body}</svg>`

/** A Tabler icon with its middle at x, y; a `!` after its name asks for the filled one. */
export function icon(name, { x, y, size, color, stroke = 2, opacity = 1, turn = 0 }) {
  const filled = name.endsWith('!')
  const file = readFileSync(join(library, filled ? 'filled' : 'outline', `${name.replace('!', '')}.svg`), 'utf8')
  // Keeps what lies between the opening and closing svg tags, since the paths go into a group of
  // another drawing.
  const paths = file
    .slice(file.indexOf('>') + 1, file.lastIndexOf('</svg>'))
    // the empty box around each icon draws nothing
    .replace('<path stroke="none" d="M0 0h24v24H0z" fill="none" />', '')
    .replace(/\s*\n\s*/g, '')
  // Set on the group, from which the paths inherit it. Filled icons ignore `stroke`.
  const paint = filled
    ? `fill="${color}"`
    : `fill="none" stroke="${color}" stroke-width="${stroke}" stroke-linecap="round" stroke-linejoin="round"`
  // SVG applies these from right to left: the middle of the 24-unit box goes to the origin, is
  // scaled and turned there, then moves to x, y. With size 48 the scale is 2.
  const place = `translate(${x} ${y}) rotate(${turn}) scale(${size / 24}) translate(-12 -12)`
  return `<g transform="${place}" opacity="${opacity}" ${paint}>${paths}</g>`
}

const shapes = {
  disc: (size, color) => `<circle cx="${size / 2}" cy="${size / 2}" r="${size / 2}" fill="${color}"/>`,
  tile: (size, color) => `<rect width="${size}" height="${size}" rx="${size * 0.27}" fill="${color}"/>`,
}

/**
 * An empty name without a ground gives a fully transparent picture, as for lucency.png.
 */
export function drawIcon(name, { size, color, ground, shape, part = 1, stroke }) {
  const behind = ground ? shapes[shape](size, ground) : ''
  const middle = size / 2
  const glyph = name ? icon(name, { x: middle, y: middle, size: size * part, color, stroke }) : ''
  return svg(size, size, behind + glyph)
}

/**
 * Labels need one to five characters: there is no font size for other lengths.
 */
export function drawFileType(label, color) {
  const fontSize = { 1: 46, 2: 42, 3: 32, 4: 27, 5: 22 }[label.length]
  const text = `<text x="72" y="104" text-anchor="middle" font-family="DejaVu Sans, Arial, sans-serif" font-weight="bold"
    font-size="${fontSize}" fill="#ffffff">${label}</text>`
  return svg(144, 144, icon('file!', { x: 72, y: 72, size: 158, color }) + text)
}
