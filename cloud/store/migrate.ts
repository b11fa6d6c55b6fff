import type { Driver } from './database.ts'

const scripts = import.meta.glob<string>('./schema/*.sql', { query: '?raw', import: 'default', eager: true })

/** Any number that all processes of this system agree on. */
const LOCK = 4172025

/** Brings the database up to this build, once, however many processes start together. */
export async function migrate(driver: Driver) {
  await driver.transaction(async (session) => {
    await session.script(`
      set local statement_timeout = 0;
      set local client_min_messages = warning;
      select pg_advisory_xact_lock(${LOCK});
      create table if not exists migrations (name text primary key);
    `)
    const done = new Set((await session.run('select name from migrations', [])).map((row) => (row as any).name))
    for (const path of Object.keys(scripts).sort()) {
      const name = path.split('/').at(-1)!
      if (done.has(name)) continue
      await session.script(scripts[path])
      await session.run('insert into migrations (name) values ($1)', [name])
    }
  })
}
