/** The server's address. A web app has come from there; an app for Android or iOS ("packed") has it in its page. */
const named = globalThis.document?.querySelector<HTMLMetaElement>('meta[name="server"]')
const server = (named?.content ?? '').replace(/\/+$/, '')

/** Whether this is the app for Android or iOS. Its page has no settings from the server, which the app must ask for. */
export const isPacked = server !== ''

/** The address by which this app reaches a path of the server. Records store the path, which works for every app. */
export const onServer = (path: string) => (/^\/(?!\/)/.test(path) ? server + path : path)
