import pg from 'pg'

/** Creates a database of its own on a PostgreSQL server, for a test or a benchmark. */
export async function temporaryDatabase(server: string) {
  const own = `test_${process.pid}_${Math.random().toString(36).slice(2, 10)}`
  const command = async (text: string) => {
    const client = new pg.Client({ connectionString: server })
    await client.connect()
    await client.query(text).finally(() => client.end())
  }
  await command(`create database ${own} template template0`)
  const url = new URL(server)
  url.pathname = `/${own}`
  return { url: url.href, drop: () => command(`drop database ${own} with (force)`) }
}
