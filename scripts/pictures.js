/** `node scripts/pictures.js` draws the app's pictures with Chromium. The build draws the icons. */
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { chromium } from 'playwright-core'
import { drawFileType } from './pictures/draw.js'
import { fileTypes } from './pictures/list.js'
import { homeScreens } from './pictures/home-screens.js'
import { encodePng } from './pictures/png.js'
import { scenes } from './pictures/scenes.js'
import { findProgram } from './system.js'

/**
 * The folder above scripts, so the pictures land in the same place wherever the command is
 * started.
 */
const target = join(import.meta.dirname, '..')
const within = (folder, drawings) =>
  Object.fromEntries(Object.entries(drawings).map(([file, drawing]) => [join(folder, file), drawing]))

/**
 * Kept apart from the other drawings because the loop below looks files up here to choose the
 * smaller palette.
 */
const withFewColours = within('app/static', {
  ...Object.fromEntries(
    Object.entries(fileTypes).flatMap(([color, labels]) =>
      labels.map((label) => [`filepng/${label}.png`, drawFileType(label, color)]),
    ),
  ),
  'unknofiles.png': drawFileType('?', '#a6abb3'),
})
const drawings = {
  ...withFewColours,
  ...within('app/static', scenes),
  ...within('phone/own', homeScreens),
}

/**
 * BROWSER wins over an installed program. Chromium does not start as root with its sandbox, and
 * Windows has no getuid, hence the `?.`.
 */
const browser = await chromium.launch({
  executablePath: process.env.BROWSER ?? findProgram('chromium') ?? findProgram('google-chrome'),
  args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
})
const page = await browser.newPage()
let total = 0
for (const [file, drawing] of Object.entries(drawings)) {
  // Playwright sends the source of `paint` to the page, so that function can use only its argument
  // and what a browser offers.
  const picture = await page.evaluate(paint, { drawing, asJpeg: file.endsWith('.jpg') })
  const bytes = Buffer.from(picture.bytes, 'base64')
  const colours = file in withFewColours ? 48 : 160
  // JPEG bytes are already a whole file. The others are raw pixels, four bytes each, which
  // encodePng still has to pack.
  const content = file.endsWith('.jpg') ? bytes : encodePng({ ...picture, data: bytes }, colours)
  mkdirSync(dirname(join(target, file)), { recursive: true })
  writeFileSync(join(target, file), content)
  total += content.length
}
await browser.close()
console.log(`${Object.keys(drawings).length} pictures, ${Math.round(total / 1024)} kB`)

async function paint({ drawing, asJpeg }) {
  const image = new Image()
  image.src = 'data:image/svg+xml,' + encodeURIComponent(drawing)
  // Before decoding ends, the image has no size to read and nothing to draw.
  await image.decode()
  const { width, height } = image
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')
  context.drawImage(image, 0, 0)
  if (asJpeg) return { width, height, bytes: canvas.toDataURL('image/jpeg', 0.8).split(',')[1] }
  let text = ''
  const { data } = context.getImageData(0, 0, width, height)
  // Spreading all the bytes into one call would exceed the limit on arguments: a picture of 1024
  // by 1024 has 4,194,304 of them.
  for (let i = 0; i < data.length; i += 8192) text += String.fromCharCode(...data.subarray(i, i + 8192))
  return { width, height, bytes: btoa(text) }
}
