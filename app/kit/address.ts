/*
 * Turns the address of a page into a route with options and back, encoding on the way out what is
 * decoded on the way in.
 */
import { decoded } from '#model/decoded.ts'

export interface Address {
  /** Without slashes at its ends: "pages/tabbar/tabbar-5/group/List". */
  route: string
  options: Record<string, string>
}

/** Reads the address of a page. Its options may also follow "?&" or "&". */
export function parseAddress(url: string): Address {
  const bare = url.replace(/^[^#]*#/, '')
  const end = bare.search(/[?&]/)
  const route = (end < 0 ? bare : bare.slice(0, end)).replace(/^\/+|\/+$/g, '')
  const options: Record<string, string> = {}
  for (const pair of end < 0 ? [] : bare.slice(end + 1).split('&')) {
    // In "List?&back=1" the cut falls at the question mark, and "&back=1" splits into '' and
    // 'back=1': the empty piece is no option.
    if (!pair || pair === '?') continue
    // Only the first equals sign separates: "a=b=c" gives the key a and the value "b=c".
    const equals = pair.indexOf('=')
    const key = equals < 0 ? pair : pair.slice(0, equals)
    options[decoded(key.replace(/^\?/, ''))] = equals < 0 ? '' : decoded(pair.slice(equals + 1))
  }
  return { route, options }
}

export function writeAddress({ route, options }: Address): string {
  const query = Object.entries(options).map(([key, value]) => `${encodeURIComponent(key)}=${encodeURIComponent(value)}`)
  return `/${route}${query.length ? `?${query.join('&')}` : ''}`
}

/** "/pages/tabbar/tabbar-5/group/" for the page "pages/tabbar/tabbar-5/group/List". */
export const directoryOf = (route: string) => `/${route.slice(0, route.lastIndexOf('/') + 1)}`
