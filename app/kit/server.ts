/** Where the back end is. The web app comes from it; a packed app has an origin of its own, and its page names the address. */
const named = globalThis.document?.querySelector<HTMLMetaElement>('meta[name="server"]')
const server = (named?.content ?? '').replace(/\/+$/, '')

/** Whether the app was packed: then the page around it holds nothing else of the server's. */
export const isPacked = server !== ''

/** A path of the server as this app reaches it. Records keep the bare path, by which every other app finds it too. */
export const onServer = (path: string) => (/^\/(?!\/)/.test(path) ? server + path : path)
