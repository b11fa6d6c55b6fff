/** Each file of tests has a server of its own: its tests may store and delete anything, and kill the server. */
import { randomUUID } from 'node:crypto'
import { cp } from 'node:fs/promises'
import { afterAll, afterEach, beforeAll, beforeEach } from 'vitest'
import { readSettings } from '#cloud/settings.ts'
import type { Account } from '#cloud/settings.ts'
import type { Doc, Filter } from '#model/request.ts'
import { prepareSave } from '#model/voucher.ts'
import type { Saved } from '#model/voucher.ts'
import { signIn } from '../scripts/demo/session.ts'
import type { Session } from '../scripts/demo/session.ts'
import { endPhones, ownBrowser, phone } from './browser.ts'
import type { pc, Phone } from './browser.ts'
import { dataFor } from './data.ts'
import { openServer } from './server.ts'
import type { Server } from './server.ts'

const { administrator, demo, demoGroupId } = readSettings()
/** The trial company, in which the boss and the clerk work. */
export const gid = demoGroupId
export const GROUP = '/pages/tabbar/tabbar-5/group'

export interface Visitor extends Session {
  find: (tbname: string, matchObj: Filter) => Promise<Doc[]>
  first: (tbname: string, matchObj: Filter) => Promise<Doc | undefined>
  /** Stores a record of the company, and returns its id. */
  store: (tbname: string, record: Doc) => Promise<string>
  /** Saves a record of the company with its lines, as its form does. */
  save: (tbname: string, record: Doc) => Promise<Saved>
  change: (tbname: string, _id: string, contentObj: Doc) => Promise<unknown>
  remove: (tbname: string, _id: string) => Promise<unknown>
  foundCompany: (groupname: string, more?: Doc) => Promise<string>
  phone: (device?: typeof pc) => Promise<Phone>
}

export async function signInTo(
  address: string,
  { username, password }: Pick<Account, 'username' | 'password'>,
): Promise<Visitor> {
  const session = await signIn(address, username, password)
  const find = async (tbname: string, matchObj: Filter) =>
    (await session.ask({ tbname, M_action: 'ChaXun', matchObj })).data ?? []
  return {
    ...session,
    find,
    first: async (tbname, matchObj) => (await find(tbname, matchObj))[0],
    store: async (tbname, record) =>
      (await session.ask({ tbname, M_action: 'TianJia', contentObj: [{ gid, ...record }] })).ids![0]!,
    save: (tbname, record) => session.call('setSave', { tbname, gid, ...prepareSave(record, randomUUID) }),
    change: (tbname, _id, contentObj) =>
      session.ask({ tbname, M_action: 'XiuGai', matchObj: { _id, gid }, contentObj }),
    remove: (tbname, _id) => session.ask({ tbname, M_action: 'ShanChu', matchObj: { _id, gid } }),
    foundCompany: async (groupname, more) =>
      (await session.ask({ tbname: 'T_group', M_action: 'TianJia', contentObj: { groupname, ...more } })).id!,
    phone: (device) => phone(address, session.token, undefined, device),
  }
}

export interface Office {
  server: Server
  /** The founder of the company, who may see and change all its records. He is also the app's administrator. */
  boss: Visitor
  clerk: Visitor
  /** A new phone for each test. The boss is signed in on it, unless `signedIn` is false. */
  mine: Phone
}

/** `books` fills the company with records. `clipboard` gives the calling test file its own browser and clipboard. */
export function useOffice({ books = false, signedIn = true, clipboard = false } = {}): Office {
  const office = {} as Office
  if (clipboard) beforeAll(ownBrowser)
  beforeAll(async () => {
    const data = await dataFor(books ? 'books' : 'bare')
    const server = await openServer((folder) => cp(data, folder, { recursive: true }))
    const [boss, clerk] = await Promise.all([signInTo(server.address, administrator), signInTo(server.address, demo)])
    Object.assign(office, { server, boss, clerk })
  })
  afterAll(() => office.server.close())
  beforeEach(async () => {
    office.mine = await (signedIn ? office.boss.phone() : phone(office.server.address))
  })
  afterEach(endPhones)
  return office
}
