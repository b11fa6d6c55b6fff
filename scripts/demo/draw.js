/** Draws the pictures of the demo company into `pictures/`: `node scripts/demo/draw.js`, with Chromium as BROWSER. */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { icon, svg } from '../pictures/draw.js'

/**
 * The drawings and the browser window share this size, so a screenshot holds exactly one picture.
 */
const SIZE = 200

/**
 * Each pair is a light background and a strong colour for the icon. The order counts too, since
 * face picks a look by position.
 */
const grounds = {
  cream: ['#fbf1dc', '#b98b3e'],
  green: ['#e3f0dc', '#4d7f2f'],
  pink: ['#fbe6e3', '#b9584b'],
  blue: ['#e1ecf7', '#3f6f9e'],
  grey: ['#ececec', '#6d6d6d'],
  brown: ['#f0e3d3', '#8c6239'],
  violet: ['#ebe5f6', '#6a55a3'],
}

/**
 * The key becomes the file name, and rows of the books refer to the picture by it. The value names
 * an icon and a ground.
 */
const things = {
  'white-card': ['stack-3', 'grey'],
  'kraft-paper': ['stack-3', 'brown'],
  'grey-board': ['stack-2', 'blue'],
  'pearl-paper': ['stack-3', 'violet'],
  ink: ['bucket-droplet', 'pink'],
  'tea-box': ['gift', 'green'],
  'cake-box': ['cake', 'pink'],
  bag: ['shopping-bag', 'brown'],
  notebook: ['notebook', 'blue'],
  'puzzle-box': ['puzzle', 'violet'],
  sample: ['scissors', 'grey'],
  bakery: ['cake', 'cream'],
  tea: ['leaf', 'green'],
  stationery: ['pencil', 'cream'],
  books: ['book', 'blue'],
  toys: ['puzzle', 'pink'],
  paper: ['trees', 'green'],
  colours: ['palette', 'violet'],
  company: ['package', 'green'],
}

const staff = { 1001: '夏', 1002: '满', 1003: '露', 1004: '冬', 1005: '雨', 1006: '秋', 1007: '蛰', 1008: '霜' }

const ground = (color) => `<rect width="${SIZE}" height="${SIZE}" fill="${color}"/>`

const thing = ([name, look]) => {
  const [behind, color] = grounds[look]
  return svg(SIZE, SIZE, ground(behind) + icon(name, { x: SIZE / 2, y: SIZE / 2, size: 130, color, stroke: 1.2 }))
}

/**
 * Uses the strong colour as the background, under a white letter. There are seven looks for eight
 * people, so the eighth (7 % 7 = 0) gets the first look again.
 */
const face = (letter, at) => {
  const looks = Object.values(grounds)
  const [, color] = looks[at % looks.length]
  const text = `<text x="100" y="136" text-anchor="middle" font-size="100" fill="#ffffff">${letter}</text>`
  return svg(SIZE, SIZE, ground(color) + text)
}

const drawings = {
  ...Object.fromEntries(Object.entries(things).map(([name, look]) => [name, thing(look)])),
  ...Object.fromEntries(Object.entries(staff).map(([name, letter], at) => [name, face(letter, at)])),
}

const target = join(import.meta.dirname, 'pictures')
mkdirSync(target, { recursive: true })
/**
 * Chromium refuses to start as root with its sandbox on. On Windows there is no getuid, hence the
 * optional call.
 */
const browser = await chromium.launch({
  executablePath: process.env.BROWSER ?? 'chromium',
  args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
})
const page = await browser.newPage({ viewport: { width: SIZE, height: SIZE } })
for (const [name, drawing] of Object.entries(drawings)) {
  // Without the zero margin, the browser's default one would shift the drawing and cut off its
  // edge.
  await page.setContent(`<body style="margin:0;font-family:sans-serif">${drawing}</body>`)
  await page.screenshot({ path: join(target, `${name}.png`) })
}
await browser.close()
