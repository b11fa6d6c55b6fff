/** Where the server is. The web app comes from it; the page of a packed app names its address. */
const named = globalThis.document?.querySelector<HTMLMetaElement>('meta[name="server"]')
const server = (named?.content ?? '').replace(/\/+$/, '')

/** Whether the app was packed. Its page then has no settings from the server. */
export const isPacked = server !== ''

/** The address by which this app reaches a path of the server. Records store the path, which works for every app. */
export const onServer = (path: string) => (/^\/(?!\/)/.test(path) ? server + path : path)
