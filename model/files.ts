import { decoded } from './decoded.ts'

/** In MB. The app and the server refuse files of this size, and larger ones. */
export const FILE_LIMIT = 95

export const MB = 1024 * 1024

/** Phones send files to this address. The addresses of stored files begin with it. */
export const FILES = '/files/'

/** False for a file on a foreign server, whose owner would learn who looks at the file. */
export const isOwnAddress = (path: string) => /^(?!\/\/)[^:\\\s\p{Cc}]*$/u.test(path.trim())

/** The rule by which browsers load pictures and sounds only from the app's own server, and from those in `also`. */
export const ownPicturesOnly = (also: string[] = []) =>
  ['img-src', 'media-src'].map((kind) => [kind, "'self'", 'data:', 'blob:', ...new Set(also)].join(' ')).join('; ')

export const exactMegabytes = (bytes: number) => bytes / MB

export const megabytes = (bytes: number) => Math.round(exactMegabytes(bytes) * 100) / 100

export const isTooLarge = (bytes: number) => exactMegabytes(bytes) >= FILE_LIMIT

export const nameOf = (path: string) => decoded(path.slice(path.lastIndexOf('/') + 1))

export const extensionOf = (name: string) => (name.includes('.') ? name.slice(name.lastIndexOf('.') + 1) : '')
