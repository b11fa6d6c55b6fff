import { extensionOf } from '#model/files.ts'

/** What a browser may show or play in its place. Everything else is only downloaded: it could carry scripts. */
const shown: Record<string, string> = {
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
  bmp: 'image/bmp',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
}

export function headersOf(name: string): Record<string, string> {
  const extension = extensionOf(name).toLowerCase()
  const type = Object.hasOwn(shown, extension) ? shown[extension] : undefined
  return {
    'content-type': type ?? 'application/octet-stream',
    'content-disposition': type ? 'inline' : 'attachment',
    'x-content-type-options': 'nosniff',
    // opened by itself, a file may show itself and nothing more
    'content-security-policy': "default-src 'none'; img-src 'self'; media-src 'self'; sandbox",
    // a stored file never changes
    'cache-control': 'private, max-age=31536000, immutable',
  }
}
