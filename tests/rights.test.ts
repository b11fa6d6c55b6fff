/*
 * Compares the rights that pages work out for a user with what the server really lets him do, for
 * each listed table and four users: the founder, an employee without rights, one with all rights,
 * and the administrator. For each pair the shared client state is set by hand and the page
 * computes its permission. Real requests to edit, delete and add then show the server's view.
 * Editing must come before deleting, because both use the same inserted record.
 */
import { expect, test, vi } from 'vitest'
import { da } from '#app/common/data/da.ts'
import { settings } from '#app/common/data/settings.ts'
import { pageData } from '#app/common/page/page.ts'
import { setPermission } from '#app/common/page/rights.ts'
import { places } from '#app/tables.ts'
import { ALL_RIGHTS } from '#model/rights.ts'
import { specialCollections } from '#cloud/access/index.ts'
import { openSession } from '#cloud/account/session.ts'
import { insert } from '#cloud/store/index.ts'
import { testServer } from '#cloud/testing.ts'

vi.mock('#app/kit/dialogs.ts', () => ({ toast: () => {} }))

/** This test leaves out tables with rights beyond their description, and the table `22222`, which has no records. */
const leftOut = [...specialCollections, '22222']
const tables = places
  .map(({ route, data }) => ({ route, data, tbname: data.tbname.trim() }))
  .filter(({ tbname, data }) => tbname && data.tb_options && !leftOut.includes(tbname))

test('pages offer each user exactly what the server allows him', async () => {
  const world = await testServer()
  const boss = await world.person('boss')
  const firm = await world.foundCompany(boss, '甲公司')
  const everything = Object.fromEntries(tables.map(({ tbname }) => [tbname, { ...ALL_RIGHTS }]))
  const [newcomer, foreman] = [await world.person('newcomer'), await world.person('foreman')]
  await world.employ(boss, firm, newcomer)
  await world.employ(boss, firm, foreman, everything)
  const { id } = world.settings.administrator
  settings.adminUid = id
  const administrator = { uid: id, ask: world.asking((await openSession(world.db, id)).token) }
  await world.employ(boss, firm, administrator as typeof boss)

  const matrix = Object.entries(everything).map(([tbname, permission]) => ({ tbname, permission }))
  for (const who of [boss, newcomer, foreman, administrator]) {
    // The page's picture of the user has to match what was set up on the server: the foreman has
    // the full matrix, the other two employees have no rights, and the boss has no position at
    // all.
    const staffData = who === boss ? '' : { position_fid: { permission: who === foreman ? matrix : '' } }
    Object.assign(da, { uid: who.uid, gid: firm, groupInfo: { _id: firm, uid: boss.uid }, staffData })
    for (const { route, data, tbname } of tables) {
      const fa = pageData(data)
      await setPermission(fa, `${route}/List`)
      const company = data.mainID === 'uid' ? {} : { gid: firm }
      // The record goes straight into the database, so there is something to edit and delete even
      // for a user who may not add.
      const [_id] = (await insert(world.db, tbname, [{ ...company, uid: who.uid }])).ids
      const matchObj = { _id, ...company }
      // A refusal may come as an error or as a reply without an updated record. Both count as not
      // allowed.
      const edited = await who.ask(tbname, 'XiuGai', { matchObj, contentObj: { remark: '改' } }).catch(() => ({}))
      await who.ask(tbname, 'ShanChu', { matchObj }).catch(() => {})
      const added = await who.ask(tbname, 'TianJia', { contentObj: company }).catch(() => ({}))
      const allowed = { add: 'id' in added, edit: 'updated' in edited && edited.updated === 1 }
      // The reply to the deletion is ignored; what counts is whether the record is gone.
      const del = !(await world.stored(tbname, _id!))
      expect(fa.permission, `${who.uid} ${route}`).toMatchObject({ ...allowed, del })
    }
  }
})
