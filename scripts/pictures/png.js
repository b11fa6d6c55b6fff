/** Writes a PNG with few colours: flat drawings lose nothing, and the files are much smaller. */
import { crc32, deflateSync } from 'node:zlib'

const [BITS, WITH_PALETTE] = [8, 3]

export function encodePng({ width, height, data }, colours) {
  const { palette, indexes } = reduce(data, colours)
  const rows = Buffer.alloc((width + 1) * height)
  for (let y = 0; y < height; y++) indexes.copy(rows, y * (width + 1) + 1, y * width, (y + 1) * width)

  const header = Buffer.alloc(13)
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  header.set([BITS, WITH_PALETTE], 8)
  return Buffer.concat([
    Buffer.from('89504e470d0a1a0a', 'hex'),
    chunk('IHDR', header),
    chunk('PLTE', Buffer.from(palette.flatMap(([r, g, b]) => [r, g, b]))),
    // App shops refuse icons with this part. So a picture gets it only if some pixels are transparent.
    ...(palette.some(([, , , a]) => a < 255) ? [chunk('tRNS', Buffer.from(palette.map(([, , , a]) => a)))] : []),
    chunk('IDAT', deflateSync(rows, { level: 9, memLevel: 9 })),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

function chunk(type, data) {
  const body = Buffer.concat([Buffer.from(type), data])
  const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(data.length)
  checksum.writeUInt32BE(crc32(body))
  return Buffer.concat([length, body, checksum])
}

/** Keeps the most frequent colours. A rarer one, mostly from a soft edge, becomes the most similar of those kept. */
function reduce(data, colours) {
  const counts = new Map()
  const keys = new Uint32Array(data.length / 4)
  for (let i = 0; i < keys.length; i++) {
    const [r, g, b, a] = data.subarray(i * 4, i * 4 + 4)
    keys[i] = a ? ((r << 24) | (g << 16) | (b << 8) | a) >>> 0 : 0
    counts.set(keys[i], (counts.get(keys[i]) ?? 0) + 1)
  }
  const split = (key) => [key >>> 24, (key >>> 16) & 255, (key >>> 8) & 255, key & 255]
  const palette = [...counts.entries()]
    .sort((a, b) => b[1] - a[1])
    .slice(0, colours)
    .map(([key]) => split(key))
  const places = new Map([...counts.keys()].map((key) => [key, nearest(palette, split(key))]))
  return { palette, indexes: Buffer.from(Array.from(keys, (key) => places.get(key))) }
}

function nearest(palette, [r, g, b, a]) {
  let best = 0
  let least = Infinity
  palette.forEach(([pr, pg, pb, pa], place) => {
    // the more transparent a colour is, the less it counts
    const distance = [r * a - pr * pa, g * a - pg * pa, b * a - pb * pa].reduce(
      (sum, d) => sum + (d / 255) ** 2,
      (a - pa) ** 2,
    )
    if (distance < least) [best, least] = [place, distance]
  })
  return best
}
