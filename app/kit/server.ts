/** Where the back end is. The web app comes from it; a packed app has an origin of its own, and is built with the address. */
const server = String(import.meta.env.VITE_SERVER ?? '').replace(/\/+$/, '')

/** Whether the app was built to be packed: then the page around it holds nothing of the server's. */
export const isPacked = server !== ''

/** A path of the server as this app reaches it. Records keep the bare path, by which every other app finds it too. */
export const onServer = (path: string) => (/^\/(?!\/)/.test(path) ? server + path : path)
