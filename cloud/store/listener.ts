import pg from 'pg'
import type { Database } from './types.ts'

/** A connection without news may be dead: a query every half minute finds out. */
const HEARTBEAT = 30_000
const PATIENCE = 10_000
const RETRY_AFTER = 1000

/** Hears the news that server processes send each other, on a connection that is opened again when it was lost. */
export function openListener(url: string) {
  /** By channel: the functions that hear its news, each with one that is called when news may be lost. */
  const heard = new Map<string, Map<(payload: string) => void, (() => void) | undefined>>()
  let client: Promise<pg.Client> | undefined
  let again: NodeJS.Timeout | undefined
  let latestAttempt = 0
  let closed = false

  async function connect() {
    const attempt = ++latestAttempt
    const lost = () => attempt === latestAttempt && startAgain()
    const fresh = new pg.Client({ connectionString: url, connectionTimeoutMillis: PATIENCE, query_timeout: PATIENCE })
    fresh.on('notification', ({ channel, payload }) => heard.get(channel)?.forEach((_, tell) => tell(payload ?? '')))
    fresh.on('error', () => {})
    fresh.once('end', lost)
    try {
      await fresh.connect()
      for (const channel of heard.keys()) await fresh.query(`listen ${pg.escapeIdentifier(channel)}`)
      if (attempt > 1) for (const listeners of heard.values()) for (const missed of listeners.values()) missed?.()
      return fresh
    } catch (error) {
      void fresh.end()
      lost()
      throw error
    }
  }

  const connected = () => (client ??= connect())

  function startAgain() {
    client = undefined
    clearTimeout(again)
    if (!closed && heard.size) again = setTimeout(() => void connected().catch(() => {}), RETRY_AFTER).unref()
  }

  const beat = setInterval(async () => {
    const asked = await client?.catch(() => undefined)
    await asked?.query('select 1').catch(() => asked.end())
  }, HEARTBEAT).unref()

  return {
    async listen(...[channel, tell, missed]: Parameters<Database['listen']>) {
      const others = heard.get(channel) ?? new Map()
      heard.set(channel, others.set(tell, missed))
      await (await connected()).query(`listen ${pg.escapeIdentifier(channel)}`)
      return async () => {
        others.delete(tell)
      }
    },
    async close() {
      closed = true
      clearTimeout(again)
      clearInterval(beat)
      await (await client?.catch(() => undefined))?.end()
    },
  }
}
