import { extensionOf } from '#model/files.ts'

/** Files that browsers show or play. All others are only downloaded: they could carry scripts. */
const shownTypes: Record<string, string> = {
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
  const type = Object.hasOwn(shownTypes, extension) ? shownTypes[extension] : undefined
  return {
    'content-type': type ?? 'application/octet-stream',
    'content-disposition': type ? 'inline' : 'attachment',
    'x-content-type-options': 'nosniff',
    // the browser runs no scripts in a file that a user opens in a tab of its own
    'content-security-policy': "default-src 'none'; img-src 'self'; media-src 'self'; sandbox",
    // a stored file never changes
    'cache-control': 'private, max-age=31536000, immutable',
  }
}
