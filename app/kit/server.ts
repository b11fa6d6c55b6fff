/** The address of the server, which the packed app (Android, iOS) has in its page. A web app needs none. */
const serverTag = globalThis.document?.querySelector<HTMLMetaElement>('meta[name="server"]')
const server = (serverTag?.content ?? '').replace(/\/+$/, '')

/** The packed app must ask the server for its settings; a web app has them in its page. */
export const isPacked = server !== ''

/** The packed app puts the server's address before each path, such as that of a file. A web app needs only the path. */
export const onServer = (path: string) => (/^\/(?!\/)/.test(path) ? server + path : path)
