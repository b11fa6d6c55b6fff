import pg from 'pg'
import type { Database } from './types.ts'

/** A connection without news may be dead: a query every half minute finds out. */
const HEARTBEAT = 30_000
const PATIENCE = 10_000
const RETRY_AFTER = 1000

/** Hears the news that server processes send each other, on a connection that is opened again when it was lost. */
export function openListener(url: string) {
  /** By channel: the functions that get its news, each with a function to call if news has perhaps been missed. */
  const listenersByChannel = new Map<string, Map<(payload: string) => void, (() => void) | undefined>>()
  let client: Promise<pg.Client> | undefined
  let retryTimer: NodeJS.Timeout | undefined
  let latestAttempt = 0
  let isClosed = false

  async function connect() {
    const attempt = ++latestAttempt
    const retryUnlessReplaced = () => attempt === latestAttempt && startAgain()
    const newClient = new pg.Client({
      connectionString: url,
      connectionTimeoutMillis: PATIENCE,
      query_timeout: PATIENCE,
    })
    newClient.on('notification', ({ channel, payload }) =>
      listenersByChannel.get(channel)?.forEach((_, tell) => tell(payload ?? '')),
    )
    newClient.on('error', () => {})
    newClient.once('end', retryUnlessReplaced)
    try {
      await newClient.connect()
      for (const channel of listenersByChannel.keys()) await newClient.query(`listen ${pg.escapeIdentifier(channel)}`)
      if (attempt > 1)
        for (const listeners of listenersByChannel.values()) for (const missed of listeners.values()) missed?.()
      return newClient
    } catch (error) {
      void newClient.end()
      retryUnlessReplaced()
      throw error
    }
  }

  const connectedClient = () => (client ??= connect())

  function startAgain() {
    client = undefined
    clearTimeout(retryTimer)
    if (!isClosed && listenersByChannel.size)
      retryTimer = setTimeout(() => void connectedClient().catch(() => {}), RETRY_AFTER).unref()
  }

  const beat = setInterval(async () => {
    const openClient = await client?.catch(() => undefined)
    await openClient?.query('select 1').catch(() => openClient.end())
  }, HEARTBEAT).unref()

  return {
    async listen(...[channel, tell, missed]: Parameters<Database['listen']>) {
      const channelListeners = listenersByChannel.get(channel) ?? new Map()
      listenersByChannel.set(channel, channelListeners.set(tell, missed))
      await (await connectedClient()).query(`listen ${pg.escapeIdentifier(channel)}`)
      return async () => {
        channelListeners.delete(tell)
      }
    },
    async close() {
      isClosed = true
      clearTimeout(retryTimer)
      clearInterval(beat)
      await (await client?.catch(() => undefined))?.end()
    },
  }
}
