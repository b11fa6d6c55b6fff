import type { Driver } from './database.ts'
import { inTimeBody } from './time-limit.ts'

const scripts = import.meta.glob<string>('./schema/*.sql', { query: '?raw', import: 'default', eager: true })

/** Any number will do, as long as all builds use the same. */
const LOCK = 4172025

/** Runs the scripts that the database has not seen yet. Other server processes that start meanwhile wait for it. */
export async function migrate(driver: Driver) {
  await driver.transaction(async (session) => {
    await session.script(`
      set local client_min_messages = warning;
      select pg_advisory_xact_lock(${LOCK});
      create table if not exists migrations (name text primary key);
    `)
    const doneScripts = new Set((await session.run('select name from migrations', [])).map((row) => (row as any).name))
    for (const path of Object.keys(scripts).sort()) {
      const name = path.split('/').at(-1)!
      if (doneScripts.has(name)) continue
      await session.script(scripts[path])
      await session.run('insert into migrations (name) values ($1)', [name])
    }
    // `in_time()` differs on a PostgreSQL server: a database copied from an embedded one has the wrong function
    const isServer = driver.concurrency > 1
    const wantedBody = inTimeBody(isServer)
    const [{ prosrc }] = (await session.run('select prosrc from pg_proc where oid = $1::regprocedure', [
      'in_time(int)',
    ])) as { prosrc: string }[]
    if (prosrc.trim() !== wantedBody)
      await session.script(`
      create or replace function in_time(ms int) returns boolean language sql volatile parallel safe as $$ ${wantedBody} $$`)
  })
}
