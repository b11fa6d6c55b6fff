/** What each firm sets for its own packages, by environment variables. */
export interface Settings {
  /** SERVER: where the back end is. Phones let a packed app speak to safe addresses only. */
  server: string
  /** APP_ID: by it phones tell apps apart. It is yours for good: a package with another one is another app. */
  id: string
}

export function readSettings(env: Record<string, string | undefined> = process.env): Settings {
  const { SERVER: server = '', APP_ID: id = '' } = env
  if (!/^https:\/\/[^\s"<>?#]+$/.test(server))
    throw new Error('SERVER must name the back end as people reach it, such as https://office.example')
  // each system refuses a sign that the other one takes
  if (!/^[a-z][a-z\d]*(\.[a-z][a-z\d]*)+$/i.test(id))
    throw new Error('APP_ID must name the package by words with dots between them, such as example.firm.office')
  return { server: server.replace(/\/+$/, ''), id }
}
