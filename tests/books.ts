/** A server whose company has its books, for tests that need all of them. */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { readSettings } from '#cloud/settings.ts'
import type { Account } from '#cloud/settings.ts'
import type { Doc, Filter } from '#model/request.ts'
import { signIn } from '../scripts/demo/session.ts'
import type { Session } from '../scripts/demo/session.ts'
import { phone } from './browser.ts'
import type { Phone } from './browser.ts'
import { dataFolder, startServer } from './server.ts'

export interface Visitor extends Session {
  /** The first record that a filter finds. */
  first: (tbname: string, matchObj: Filter) => Promise<Doc | undefined>
  /** A phone on which the visitor is signed in. */
  phone: () => Promise<Phone>
}

export interface Books {
  /** The company's creator, who may see all of it. */
  boss: Visitor
  /** One of the staff. */
  clerk: Visitor
  close: () => Promise<void>
}

export async function openBooks(): Promise<Books> {
  const { administrator, demo } = readSettings()
  const data = dataFolder()
  const server = await startServer(data.folder)
  const env = { ...process.env, SERVER: server.address }
  await promisify(execFile)(process.execPath, ['scripts/demo.js'], { env })
  return {
    boss: await enter(server.address, administrator),
    clerk: await enter(server.address, demo),
    async close() {
      await server.stop()
      data.remove()
    },
  }
}

async function enter(address: string, account: Account): Promise<Visitor> {
  const session = await signIn(address, account.username, account.password)
  const { token } = await session.call<Doc>('user-center', { action: 'login', params: account })
  return {
    ...session,
    first: async (tbname, matchObj) =>
      (await session.ask({ tbname, M_action: 'ChaXun', matchObj, pageSize: 1 })).data?.[0],
    async phone() {
      const own = await phone(address)
      await own.page.addInitScript((stored) => {
        // a blank page has no storage
        if (location.protocol === 'http:') localStorage.setItem('app:uni_id_token', stored)
      }, JSON.stringify(token))
      return own
    },
  }
}
