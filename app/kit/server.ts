/** The address of the server. The packed app for Android and iOS has it in its page; a web app has come from there. */
const serverTag = globalThis.document?.querySelector<HTMLMetaElement>('meta[name="server"]')
const server = (serverTag?.content ?? '').replace(/\/+$/, '')

/** The packed app must ask the server for its settings; a web app has them in its page. */
export const isPacked = server !== ''

/** Records store only the path of a file, which every app can use with its own address of the server. */
export const onServer = (path: string) => (/^\/(?!\/)/.test(path) ? server + path : path)
