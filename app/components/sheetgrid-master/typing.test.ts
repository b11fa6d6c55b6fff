/*
 * Checks that `fillFromPicked` writes the picked id only if the picked name is still in the row
 * once its check has ended. Otherwise the old name and the old id both stay.
 */
import { expect, test, vi } from 'vitest'
import { tableAt } from '#app/tables.ts'
import { col } from '#app/words/columns.ts'
import { heads } from '#app/words/heads.ts'
import { pageData } from '#app/common/page/page.ts'
import { rowOf } from '#app/common/sheet/sheetRows.ts'
import { emptyHistory } from './history.ts'
import { fillFromPicked, undoOrRedo } from './typing.ts'

vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn() }))
vi.mock('./selection.ts', () => ({ showIfSelected: () => {}, showValue: () => {}, goTo: () => {} }))

test.each([
  ['whose name the sheet refuses', '松针纸业有限公司', false, ['白鹭茶行', 'egret']],
  ['whose name the sheet accepts', '松针纸业', false, ['松针纸业', 'pine']],
  ['and undoes that before the name is checked', '松针纸业', true, ['白鹭茶行', 'egret']],
])('a user picks a customer %s: name and id in the row still match', async (_, name, isUndone, cells) => {
  const fa = pageData(tableAt('pages/tabbar/tabbar-5/group/groupBook'))
  const columns = [fa.tb_options!.columns[0]!, col('nickname_fid', '', 'text')]
  Object.assign(fa, { tb_options: { columns }, headArr: heads(columns) })
  const row = rowOf({ nickname: '白鹭茶行', nickname_fid: 'egret' }, columns)
  // The blank second row keeps the picked row from being the last one, for which `write` would
  // call `put` to append another.
  const grid = { options: { columns, data: [row, ['', '']] }, yOf: () => 0, refresh() {}, fit() {} }
  const sheet: any = { fa, grid, history: emptyHistory(), unfinished: Promise.resolve() }
  const checked = fillFromPicked(sheet, { row, x: 0 }, { nickname: name, nickname_fid: 'pine' })
  // `fillFromPicked` has already written the name and recorded its step, but still awaits the
  // check, so this undo brings the old name back before any id is written.
  if (isUndone) undoOrRedo(sheet, true)
  await checked
  expect(row).toEqual(cells)
})
