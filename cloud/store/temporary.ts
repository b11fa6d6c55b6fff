import pg from 'pg'

/** Creates an empty database on a PostgreSQL server, for one test or benchmark. */
export async function temporaryDatabase(server: string) {
  const database = `test_${process.pid}_${Math.random().toString(36).slice(2, 10)}`
  const command = async (text: string) => {
    const client = new pg.Client({ connectionString: server })
    await client.connect()
    await client.query(text).finally(() => client.end())
  }
  await command(`create database ${database} template template0`)
  const url = new URL(server)
  url.pathname = `/${database}`
  return { url: url.href, drop: () => command(`drop database ${database} with (force)`) }
}
