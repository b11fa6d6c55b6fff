import { expect, test, vi } from 'vitest'
import goods from '#app/pages/tabbar/tabbar-5/group/production/product/data.ts'
import { pageData } from '#app/common/page/page.ts'
import { zuvData } from '#app/common/request/request.ts'
import { prepareColumns } from '../edit-master/lookups.ts'
import { addUnlessSame, lookups } from './lookups.ts'

vi.mock('#app/common/request/request.ts', () => ({ zuvData: vi.fn() }))
vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn() }))

test('a form that goes on with a stored article keeps it when dictation adds a full stop to the name, but not in another size', async () => {
  const fa = { ...pageData(goods), sign: '1', gid: 'ours', optionid: 'ours' }
  prepareColumns(fa)
  const stored = { _id: 'stored', name: '灰板', size: '1194*889' }
  const form: any = { fa, myCol: { name: '灰板', size: '1194*889' }, candidates: {}, reportNow() {} }
  vi.mocked(zuvData).mockResolvedValue([stored])
  await lookups.inputChange!(form, 0, '灰板')
  const idAfter = (typed: object) => {
    Object.assign(form.myCol, typed)
    addUnlessSame(form)
    return form.myCol._id
  }
  expect([idAfter({ name: '灰板。' }), idAfter({ size: '889*597' })]).toEqual(['stored', undefined])
})
