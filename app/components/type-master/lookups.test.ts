/*
 * Drives the lookups of the form's combo boxes with a mocked server. Each test puts a record into
 * a fake form, queues the rows that the next request will return, and calls the lookup as if the
 * user had typed. It then checks the request sent, the choices offered, or the id that the form
 * has taken over. The record must already hold the typed text, because `typeIn` does not write it
 * there.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { col } from '#app/words/columns.ts'
import type { Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { pageData } from '#app/common/page/page.ts'
import { like } from '#app/common/request/search-text.ts'
import { zuvData } from '#app/common/request/request.ts'
import { toast } from '#app/kit/dialogs.ts'
import goods from '#app/pages/tabbar/tabbar-5/group/production/product/data.ts'
import { prepareColumns } from '../edit-master/lookups.ts'
import { addUnlessSame, findPartner, lookups } from './lookups.ts'

vi.mock('#app/common/request/request.ts', () => ({ zuvData: vi.fn(async () => false) }))
vi.mock('#app/kit/dialogs.ts', () => ({ toast: vi.fn() }))

const book = { tbname: 'T_groupBook', matchObj: {}, projectObj: { p_ids: 0 } }
const formWith = (record: Doc, extra = {}): any => ({
  fa: {
    tbname: 'T_stock',
    mainID: 'gid',
    config: {},
    tb_options: {
      tbname: '股份',
      columns: [
        col('supplier', '股东', 'autocomplete', { datar: book, colArr: [['简称'], ['nickname', 'size']] }),
        col('type', '类型', 'autocomplete', { source: ['法人'] }),
        col('name', '名称', 'autocomplete', { datar: { tbname: 'T_stock' }, colArr: [['名称'], ['name']] }),
      ],
    },
    ...extra,
  },
  myCol: record,
  candidates: {},
  reportNow: vi.fn(),
})
/**
 * One call answers one request, in the order of queuing, so it has to come before the typing that
 * it serves.
 */
const answers = (...rows: Doc[]) => vi.mocked(zuvData).mockResolvedValueOnce(rows.length ? rows : false)
const lastRequest = () => vi.mocked(zuvData).mock.calls.at(-1)![0].datar
const typeIn = (form: any, ind: number, text: string) => lookups.inputChange!(form, ind, text)

beforeEach(() => {
  da.gid = 'ours'
  vi.mocked(zuvData).mockClear()
})

test('the user types two words: the server looks for a name and a size, or for a name with a space', async () => {
  // The text splits at the space: 'a.b' is sought in `nickname` and 'c' in `size`, the order in
  // `colArr`. The whole text is also sought in `nickname` alone.
  await typeIn(formWith({ supplier: 'a.b c', type: '' }), 0, 'a.b c')
  const named = [{ nickname: like('a.b'), size: like('c') }, { nickname: like('a.b c') }]
  expect(lastRequest()).toMatchObject({ matchObj: { gid: 'ours', $and: [{ $or: named }] }, page: 1 })
  expect(like('a.b')).toEqual({ $regex: 'a\\.b', $options: '$i' })
})

test.each([
  ['张三', [{ _id: '1', nickname: '张三' }], '1'],
  [
    '张三',
    [
      { _id: '1', nickname: '张三' },
      { _id: '2', nickname: '张三丰' },
    ],
    '1',
  ],
  [
    '张三',
    [
      { _id: '1', nickname: '张三' },
      { _id: '2', nickname: '张三' },
    ],
    '',
  ],
  ['张', [{ _id: '1', nickname: '张三' }], ''],
])('the user types %j, and the server finds %j: the form stores the partner id %j', async (text, rows, id) => {
  // An id is stored only when exactly one row bears the full name typed. A longer name beside it
  // does no harm, but two equal names, or a name that merely begins with the text, leave the id
  // empty. Equal names appear once among the choices.
  const form = formWith({ supplier: text, supplier_fid: '' })
  answers(...rows)
  await typeIn(form, 0, text)
  expect(form.myCol.supplier_fid).toBe(id)
  expect(form.candidates.supplier).toEqual([...new Set(rows.map((row) => row.nickname))])
})

test('the user has typed on: the answer to his earlier text no longer counts', async () => {
  const form = formWith({ supplier: '李四', supplier_fid: '' })
  // The first request stays open until `late` is called, after the second has been answered. Its
  // row must then change neither the choices nor the id '4'.
  let late = (_rows: Doc[]) => {}
  vi.mocked(zuvData).mockReturnValueOnce(new Promise((resolve) => (late = resolve)))
  const first = typeIn(form, 0, '李')
  answers({ _id: '4', nickname: '李四' })
  await typeIn(form, 0, '李四')
  late([{ _id: '9', nickname: '李' }])
  await first
  expect(form.candidates.supplier).toEqual(['李四'])
  expect(form.myCol.supplier_fid).toBe('4')
})

test('the user is led to add a record only when the server has said that there is none', async () => {
  const form = formWith({ supplier: '李' })
  vi.mocked(zuvData).mockRejectedValueOnce(false)
  await typeIn(form, 0, '李')
  expect(form.isLoad).toBe('failed')
  // Here too no rows come back, but the request marks its envelope 'noMore', which tells an empty
  // result from a failure.
  vi.mocked(zuvData).mockImplementationOnce(async (envelope) => {
    envelope.isLoad = 'noMore'
    return false
  })
  await typeIn(form, 0, '李')
  expect(form.isLoad).toBe('noMore')
})

test('a field offers its fixed choices, and what was typed there before', async () => {
  const form = formWith({ type: '个' })
  // The fixed choice comes first even though it lacks the typed text. Its stored duplicate and the
  // blank value are dropped.
  answers({ type: '个人' }, { type: '法人' }, { type: '' })
  await typeIn(form, 1, '个')
  expect(form.candidates.type).toEqual(['法人', '个人'])
  expect(form.reportNow).toHaveBeenCalledWith(1, 'calculate', form.myCol, 'type')
})

test('the user enters an article that is stored already: the form switches to the stored one only if he is choosing goods for a delivery', async () => {
  const found = { _id: '7', supplier: 'a', type: 'b', name: 'c', price: 5 }
  // The same stored article is found both times; only `sign` '1' lets the form take its id.
  for (const [sign, id] of [
    ['1', '7'],
    ['', undefined],
  ]) {
    const form = formWith({ supplier: 'a', type: 'b', name: 'c' }, { sign })
    answers(found)
    await typeIn(form, 2, 'c')
    expect(form.myCol._id).toBe(id)
  }
})

test('if two partners have the name that the user has typed, the form takes the first one and says so', async () => {
  const form = formWith({ supplier: '张三', supplier_fid: '' })
  // Unlike typing, `findPartner` settles for the first of several matches, and it asks for the
  // exact name, not a pattern.
  answers({ _id: '1' }, { _id: '2' })
  await findPartner(form, form.fa.tb_options.columns[0])
  expect(form.myCol.supplier_fid).toBe('1')
  expect(toast).toHaveBeenCalledWith('发现2 个 股东姓名为 张三 的记录，默认选择第一项')
  expect(lastRequest().matchObj).toEqual({ nickname: '张三', gid: 'ours' })
})

test('the form has switched to a stored article: a dictated full stop changes nothing, but another size means a new article', async () => {
  const fa = { ...pageData(goods), sign: '1', gid: 'ours', optionid: 'ours' }
  prepareColumns(fa)
  const stored = { _id: 'stored', name: '灰板', size: '1194*889' }
  const form: any = { fa, myCol: { name: '灰板', size: '1194*889' }, candidates: {}, reportNow() {} }
  // This answer serves all later requests, and `mockClear` alone does not remove it.
  vi.mocked(zuvData).mockResolvedValue([stored])
  await lookups.inputChange!(form, 0, '灰板')
  // The changes add up: the second call still has the name with the full stop, and only the new
  // size makes the form drop the id.
  const idAfter = (typed: object) => {
    Object.assign(form.myCol, typed)
    addUnlessSame(form)
    return form.myCol._id
  }
  expect([idAfter({ name: '灰板。' }), idAfter({ size: '889*597' })]).toEqual(['stored', undefined])
})
