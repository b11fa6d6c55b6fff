/** The app's larger pictures, by their files in app/static. */
import { icon, svg } from './draw.js'

/**
 * list.js has a constant of its own with the same value, so a new colour for the app has to be set
 * in both.
 */
export const green = '#61A706'
const pale = '#eef5e2'
/**
 * It covers whatever was drawn before it, so it comes first in a drawing.
 */
export const square = (size, color) => `<rect width="${size}" height="${size}" fill="${color}"/>`

/** The app's mark: a V that ticks something off. `part` is its share of the square. */
export function mark(size, part, color) {
  // The path is drawn in a box of 24 units. For a logo of 240 with a part of 0.58, the scale is
  // 139.2 / 24 = 5.8 and the edge 50.4.
  const scale = (size * part) / 24
  const edge = (size - size * part) / 2
  // The dot stands outside the group, so it applies edge and scale itself: in that logo its middle
  // is at x = 50.4 + 11.4 × 5.8 = 116.52.
  return `<g transform="translate(${edge} ${edge}) scale(${scale})" fill="none" stroke="${color}" stroke-width="3.6"
    stroke-linecap="round" stroke-linejoin="round"><path d="M3.4 8.2L9.6 19.6L20.6 4.4"/></g>
    <circle cx="${edge + 11.4 * scale}" cy="${edge + 5.2 * scale}" r="${2.1 * scale}" fill="${color}"/>`
}

/**
 * `round` is a share of the size: 0 gives sharp corners, for places that cut the icon themselves,
 * and 0.5 a full circle.
 */
export const logo = (size, round = 0.23, part = 0.58) =>
  svg(
    size,
    size,
    `<rect width="${size}" height="${size}" rx="${size * round}" fill="${green}"/>${mark(size, part, '#ffffff')}`,
  )

/**
 * The lower circle reaches past the bottom edge, and the clip leaves only its top, as shoulders.
 */
const person = (ground, color) =>
  svg(
    240,
    240,
    `<clipPath id="c"><circle cx="120" cy="120" r="120"/></clipPath><g clip-path="url(#c)">${square(240, ground)}
    <circle cx="120" cy="94" r="42" fill="${color}"/><circle cx="120" cy="236" r="84" fill="${color}"/></g>`,
  )

/** The background of chats: icons faint enough to read messages over them. */
function wallpaper(width, height) {
  const names = [
    'package',
    'receipt',
    'users',
    'calendar',
    'truck-delivery',
    'message-circle',
    'chart-pie',
    'leaf',
    'coins',
  ]
  const marks = []
  // Both loops run past the edge, so that no gap is left at the right or the bottom. For 720 by
  // 1280 they give 16 rows of 8 icons.
  for (let row = 0; row * 90 < height + 90; row++)
    for (let column = 0; column * 110 < width + 110; column++) {
      // With nine names, steps of 2 across and 4 down never put the same icon on direct
      // neighbours.
      const name = names[(row * 4 + column * 2) % names.length]
      // Odd rows move by half a column, like bricks in a wall.
      const x = column * 110 + (row % 2) * 55 + 10
      // Turns lie between -25 and 24 degrees and look random, but each run gives the same picture.
      // Row 1, column 2: 159 % 50 - 25 = -16.
      const turn = ((row * 37 + column * 61) % 50) - 25
      marks.push(icon(name, { x, y: row * 90 + 40, size: 38, color: '#dfe6d4', stroke: 1.4, turn }))
    }
  return svg(width, height, `<rect width="${width}" height="${height}" fill="#f1f4ec"/>${marks.join('')}`)
}

/**
 * The background of the poster by which a user shares records. It is dark enough for white text, and has room below the
 * middle for the user's own picture.
 */
const poster = svg(
  720,
  1200,
  `<defs><linearGradient id="sky" x1="0" y1="0" x2="0.4" y2="1"><stop offset="0" stop-color="#2f5d12"/>
    <stop offset="0.6" stop-color="#5a9a0b"/><stop offset="1" stop-color="#8cba45"/></linearGradient></defs>
  <rect width="720" height="1200" fill="url(#sky)"/>
  <circle cx="610" cy="150" r="230" fill="#ffffff" opacity="0.06"/><circle cx="610" cy="150" r="140" fill="#ffffff" opacity="0.07"/>
  <path d="M0 800C160 690 300 720 430 790S640 860 720 770V1200H0Z" fill="#2f5d12" opacity="0.35"/>
  <path d="M0 930C140 850 260 880 400 930S620 960 720 880V1200H0Z" fill="#234a0c" opacity="0.5"/>`,
)

/**
 * The disc comes first because the clouds and sparkles overlap its rim.
 */
const upgrade = svg(
  480,
  300,
  `<circle cx="240" cy="160" r="128" fill="${pale}"/>
  ${icon('rocket', { x: 240, y: 156, size: 170, color: green, stroke: 1.6 })}
  ${icon('cloud!', { x: 104, y: 214, size: 92, color: '#d3e6b4' })}${icon('cloud!', { x: 384, y: 196, size: 112, color: '#d3e6b4' })}
  ${icon('sparkles!', { x: 348, y: 66, size: 52, color: '#ffc53d' })}${icon('sparkles!', { x: 128, y: 92, size: 36, color: '#ffc53d' })}`,
)

/** A picture for the carousel on the home tab. */
const slide = (ground, hill, ink, [large, ...others]) =>
  svg(
    690,
    260,
    `<rect width="690" height="260" fill="${ground}"/>
    <path d="M0 190C120 130 250 150 380 196S600 236 690 176V260H0Z" fill="${hill}" opacity="0.5"/>
    <path d="M0 226C150 186 300 206 430 230S620 246 690 220V260H0Z" fill="${hill}"/>
    ${icon(large, { x: 345, y: 122, size: 150, color: ink, stroke: 1.3 })}
    ${others.map((name, at) => icon(name, { x: [150, 540][at], y: [104, 92][at], size: 78, color: ink, stroke: 1.3, opacity: 0.55 })).join('')}`,
  )

/**
 * The position becomes the file name, lunbo0.png to lunbo3.png, so a new order changes which
 * picture each file holds. A slide takes three icons: the large one, then those at its left and
 * right. There is no position for a fourth.
 */
const slides = [
  slide('#eef5e2', '#cfe3ab', green, ['chart-line', 'coins', 'receipt']),
  slide('#e6f4fb', '#b9dff2', '#1c7fb0', ['package', 'truck-delivery', 'building-store']),
  slide('#fff4e0', '#fbdca6', '#b8730a', ['users', 'calendar-check', 'clock']),
  slide('#f3edfb', '#d9c8f2', '#7446b8', ['message-circle', 'address-book', 'phone-call']),
]

/**
 * The extension decides how scripts/pictures.js saves a drawing. JPEG has no transparency, and a
 * canvas turns clear pixels black in it, so a drawing for a .jpg must cover its whole area, as
 * these do with a full background.
 */
export const scenes = {
  ...Object.fromEntries(slides.map((drawing, at) => [`linshi/lunbo${at}.png`, drawing])),
  'logo.png': logo(240),
  'ZORIVED.jpg': svg(360, 360, square(360, green) + mark(360, 0.56, '#ffffff')),
  'empty.png': person('#dfe3e8', '#ffffff'),
  'empty-tx.png': svg(
    240,
    240,
    `<rect width="240" height="240" rx="54" fill="${pale}"/>${icon('users', { x: 120, y: 120, size: 132, color: '#8fbf4a', stroke: 1.5 })}`,
  ),
  'images_no.jpg': svg(
    300,
    300,
    square(300, '#f2f3f5') + icon('photo', { x: 150, y: 150, size: 116, color: '#c4c8ce', stroke: 1.3 }),
  ),
  'default/empty.png': svg(
    480,
    360,
    `<ellipse cx="240" cy="318" rx="150" ry="16" fill="#eef0f2"/><circle cx="240" cy="160" r="140" fill="#f5f7f2"/>
    ${icon('inbox', { x: 240, y: 172, size: 200, color: '#b9c7a4', stroke: 1.1 })}
    ${icon('leaf!', { x: 352, y: 66, size: 54, color: '#c9dfa6' })}`,
  ),
  'privacy.png': svg(
    300,
    300,
    square(300, green) + icon('shield-lock!', { x: 150, y: 150, size: 190, color: '#ffffff' }),
  ),
  'upgrade.png': upgrade,
  'head.png': svg(
    240,
    240,
    `<circle cx="120" cy="120" r="120" fill="#fff3d6"/>${icon('crown!', { x: 120, y: 116, size: 140, color: '#e0a100' })}`,
  ),
  'beijing.jpg': wallpaper(720, 1280),
  'poster.jpg': poster,

  'favicon.png': logo(48, 0.23, 0.66),
  'apple-touch-icon.png': logo(180, 0),
  'icons/icon-192.png': logo(192),
  'icons/icon-512.png': logo(512),
  // phones cut their own shape out of this one: the mark keeps away from the rim
  'icons/maskable-512.png': logo(512, 0, 0.46),
}
