/*
 * Checks the rights of a staff member and of a visitor by a share link. Each test writes the
 * user's state into the shared `da`, from which the rights functions read it. The first also
 * changes a table's description in place, before `pageData` copies it.
 */
import { expect, test, vi } from 'vitest'
import { LOOK_ONLY } from '#model/rights.ts'
import { placeOf } from '#app/tables.ts'
import { da } from '#app/common/data/da.ts'
import { pageData } from './page.ts'
import { mayLook, ownRights, setPermission } from './rights.ts'
import { getLook, type Tile } from './tiles.ts'

/**
 * `vi.mock` is moved above the imports, so the mock that its factory uses must be hoisted too.
 */
const toast = vi.hoisted(() => vi.fn())
vi.mock('#app/kit/dialogs.ts', () => ({ toast }))
vi.mock('#app/common/request/request.ts', () => ({ zuvData: async () => ({}) }))

test('each member sees and adds records in a table open to all members, whatever rights his position gives', async () => {
  const tables = ['T_structure', 'T_stock', 'T_staff'].map((tbname) => placeOf(tbname)!)
  tables[0]!.data.rights = 'members'
  const workbench = { tbname: '', permission: { ...LOOK_ONLY } }
  // The second entry matters: a lone entry can decide for tables it does not name, and `T_stock`
  // could then be visible.
  const permission = [{ tbname: 'T_staff', permission: { ...LOOK_ONLY } }, workbench]
  // `clerk` is not the creator, and with `staffData` present `setPermission` need not load it.
  Object.assign(da, { uid: 'clerk', groupInfo: { _id: 'g', uid: 'boss' }, staffData: { position_fid: { permission } } })
  da.pageRout = tables.map(({ route, data }) => ({ route, pageName: ['List'], tbname: data.tbname }))

  const tiles = tables.map(({ route }): Tile => ({ cnName: '', url: `/${route}/List?id=` }))
  getLook(tiles, permission, pageData())
  expect(tiles.map(({ look }) => look)).toEqual([true, false, true])
  expect(tables.map(({ data }) => mayLook(data.tbname))).toEqual([true, false, true])
  expect(tables.map(({ data }) => ownRights(data.tbname).add)).toEqual([true, false, false])

  const fa = pageData(tables[0]!.data)
  await setPermission(fa, `${tables[0]!.route}/List`)
  // A table open to members counts as configured, so no message about missing rights appears.
  expect([fa.permission.add, toast.mock.calls]).toEqual([true, []])
})

test('a visitor who opens shared piece work neither prints nor exports what the link hides', async () => {
  Object.assign(da, { share: true })
  const [fa, detail] = ['T_work', 'T_workDetail'].map((tbname) => pageData(placeOf(tbname)!.data))
  // With `detail` attached, `withhold` also reaches the lines, whose fields must be shared by both
  // tables.
  await setPermission(Object.assign(fa!, { detail }))
  da.share = false
  const printedTitles = (page: typeof fa) =>
    page!.tb_options!.columns.filter(({ isPrint }) => isPrint).map(({ title }) => title)
  expect(printedTitles(fa)).not.toContain('实额')
  expect(printedTitles(detail)).toEqual(['引用ID', '小类', '摘要', '属性', '数量', '单位'])
})
