/** A server for tests, with functions that enter users, companies and staff. */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { RECORD_KEY, type Datar, type Doc, type ZsgcData, type ZsgcResult } from '#model/request.ts'
import type { RightsEntry } from '#model/rights.ts'
import type { Rights } from '#model/table.ts'
import { openSession } from './account/session.ts'
import { createServer } from './server.ts'
import { readSettings } from './settings.ts'
import { prepare } from './start/index.ts'
import { findOne, insert } from './store/index.ts'
import { atEnd, testDatabase } from './store/testing.ts'

/** No two positions of a company have the same name. */
let jobs = 0

export async function testServer() {
  const db = await testDatabase()
  const folder = mkdtempSync(join(tmpdir(), 'cloud-'))
  atEnd(() => rmSync(folder, { recursive: true, force: true }))
  const settings = readSettings({ DATA_DIR: folder })
  await prepare(db, settings)
  const server = await createServer(db, settings)

  async function post(name: string, payload: unknown, token = '', remoteAddress = '127.0.0.1') {
    const headers = token ? { authorization: `Bearer ${token}` } : {}
    const reply = await server.inject({
      method: 'POST',
      url: `/fn/${name}`,
      payload: payload as Doc,
      headers,
      remoteAddress,
    })
    return { status: reply.statusCode, body: reply.json() }
  }

  /** A user who is signed in, without a registration. */
  async function person(nickname: string) {
    // a sign-in token begins with the user's id, and can't contain spaces
    const uid = `user-${nickname.replaceAll(' ', '-')}`
    const account = { _id: uid, uid, nickname, username: uid, telphone: uid, password: 'secret', token: [] }
    await insert(db, 'uni-id-users', [account])
    const { token } = await openSession(db, uid)
    return { uid, token, ask: asking(token) }
  }

  /** Asks the data function; a failed call throws its status and message. */
  const asking =
    (token = '') =>
    async (tbname: string, M_action: Datar['M_action'], rest: Partial<Datar> = {}): Promise<ZsgcData> => {
      const { status, body } = await post('ZSGC', { tbname, M_action, ...rest }, token)
      if (status !== 200) throw new Error(`${status} ${body.msg}`)
      return (body as ZsgcResult).data ?? {}
    }

  type Person = Awaited<ReturnType<typeof person>>

  const foundCompany = async (founder: Person, groupname: string) =>
    (await founder.ask('T_group', 'TianJia', { contentObj: { groupname, [RECORD_KEY]: groupname } })).id!

  /** Gives a user a job in the company with these rights, and returns the id of his staff record. */
  async function employ(boss: Person, gid: string, who: Person, rights: Record<string, Partial<Rights>> = {}) {
    const permission: RightsEntry[] = Object.entries(rights).map(([tbname, given]) => ({
      tbname,
      permission: { look: true, add: false, edit: false, del: false, ...given },
    }))
    const job = { gid, jobName: `职员${++jobs}`, permission: permission.length ? permission : '' }
    const { id } = await boss.ask('T_position', 'TianJia', { contentObj: job })
    const staff = { gid, name: who.uid, name_fid: who.uid, state: '1', position_fid: id }
    return (await boss.ask('T_staff', 'TianJia', { contentObj: staff })).id!
  }

  const stored = (tbname: string, _id: string) => findOne(db, tbname, { _id })

  return { db, settings, server, post, person, visitor: asking(), asking, foundCompany, employ, stored }
}
