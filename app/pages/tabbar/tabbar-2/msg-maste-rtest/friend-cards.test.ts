/*
 * Draws the friend cards and the notes form on the server, then calls methods on the component as
 * a tap would. `mount` returns both the HTML and the live instance. A test fills `da.friendList`
 * or the answer of `rowsOf`, calls a method, and looks at the instance or at what the mocked
 * requests, dialogs and friend changes received. `da` and the mocks are shared, so `beforeEach`
 * must set them back.
 */
import { createSSRApp, h, type Component } from 'vue'
import { renderToString } from 'vue/server-renderer'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { Datar, Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { changeFriends } from '#app/common/chat/friends.ts'
import { pageData } from '#app/common/page/page.ts'
import { rowsOf, setOldData1 } from '#app/common/request/request.ts'
import { installKit } from '#app/kit/install.ts'
import { modal, toast } from '#app/kit/dialogs.ts'
import friends from '../data.ts'
import EditMaster from '../edit-master/edit-master.vue'
import MsgMaster from './msg-master.vue'

// This replaces the whole module, so a component that starts to use another of its functions needs
// that function here as well. `true` stands for a change that succeeded.
vi.mock('#app/common/chat/friends.ts', () => ({ changeFriends: vi.fn(async () => true), removeFriend: vi.fn() }))
// Keeps the real module except for two functions that ask the server. `setOldData1` answers
// nothing until `add` below gives it an implementation, and `rowsOf` finds no rows unless a test
// says otherwise.
vi.mock('#app/common/request/request.ts', async (original) => ({
  ...(await original<object>()),
  setOldData1: vi.fn(),
  rowsOf: vi.fn(async () => []),
}))
// `modal` resolves to true, so each question to the user counts as confirmed.
vi.mock('#app/kit/dialogs.ts', async (original) => ({
  ...(await original<object>()),
  modal: vi.fn(async () => true),
  toast: vi.fn(),
}))
vi.mock('#app/kit/storage.ts', () => ({ getStorage: vi.fn(), setStorage: vi.fn(), removeStorage: vi.fn() }))

/**
 * `nickname_fid` differs from `_id`, so that code which mixes up the two ids fails. The message 秘密
 * serves two tests: a card must show it, but a company's contact must not contain it.
 */
const friend = (_id: string, more: Doc = {}) => ({
  _id,
  nickname: _id,
  nickname_fid: `${_id}!`,
  uid: 'me',
  state: '1',
  sex: '1',
  telphone: '1',
  city: '深圳',
  log: [{ content: '秘密', contentType: 1, createTime: 1 }],
  ...more,
})

/** Draws a component with this state. The app itself has no page that shows these cards yet. */
async function mount(component: Component, state: Doc = {}, props: Doc = {}) {
  let instance: any
  // `created` runs once data and methods exist but before the first drawing, so `state` already
  // shows in the HTML. A `mounted` hook would not do, since drawing on the server never calls it.
  const look = {
    created(this: any) {
      instance = Object.assign(this, state)
    },
  }
  const seen = { ...component, mixins: [look] } as Component
  const app = createSSRApp({ render: () => h(seen, { fa: pageData(friends), ...props }) })
  installKit(app)
  app.directive('longPress', {})
  return { html: await renderToString(app), instance }
}

beforeEach(() => {
  // Forgets recorded calls but keeps implementations: `modal` still confirms, and the answers that
  // `add` has set stay until the next `add` replaces them.
  vi.clearAllMocks()
  const book = { route: 'pages/tabbar/tabbar-5/group/groupBook', pageName: [], tbname: 'T_groupBook' }
  // Without a `gid`, `addToCompany` would return at once and send no request.
  Object.assign(da, { uid: 'me', gid: 'firm', friendList: [], pageRout: [book] })
})

describe('friends as cards', () => {
  test('a card shows the name that the user has given a friend, and the last message; the user can hide blocked friends', async () => {
    const card = { nickname: '王师傅', telphone: '139', city: '东莞' }
    // Only `a` has a card in `remark`. The plain text of `b` is not an array, so `cardOf` finds
    // none and the friend's own name is shown.
    da.friendList = [friend('a', { remark: [card] }), friend('b', { remark: '老客户' }), friend('c', { state: 4 })]
    const { html, instance } = await mount(MsgMaster, { show: 1 })
    for (const text of ['王师傅', '139', '东莞', '秘密', '>b<', '>c<']) expect(html).toContain(text)
    // 4 is both the position and the `_id` of 黑名单 in `kinds`, so unticking it hides `c`, whose
    // `state` is 4.
    instance.bitChange(4)
    expect(instance.rows.map(([{ _id }]: [Doc]) => _id)).toEqual(['a', 'b'])
  })

  // The values are the ids of the commands in `groupArr`. The friend already has `state` '1', so
  // following him again has nothing to change, while the other two commands each send one change.
  test.each([
    ['follow', 0, '1'],
    ['block', 1, '4'],
    ['delete the messages of', 1, '10'],
  ])('the command to %s a friend whom the user already follows sends %i changes', async (_, times, value) => {
    da.friendList = [friend('a')]
    const { instance } = await mount(MsgMaster)
    await instance.radioChange(value, 0)
    expect(changeFriends).toHaveBeenCalledTimes(times)
  })

  describe('a friend whom the user adds to his company', () => {
    // Adds the only friend in the list, with `answers` playing the server, and returns the
    // requests that write. Calls pile up within a test, so a second `add` also returns the writes
    // of the first unless the mocks are cleared in between.
    const add = async (one: Doc, answers: (datar: Datar) => Doc) => {
      vi.mocked(setOldData1).mockImplementation(async (envelope) => answers(envelope!.datar))
      da.friendList = [one]
      const { instance } = await mount(MsgMaster)
      await instance.itemClick('add', 0)
      const writes = vi.mocked(setOldData1).mock.calls.map(([envelope]) => envelope!.datar)
      return writes.filter(({ M_action }) => M_action !== 'ChaXun')
    }

    test('an organisation becomes a contact; the chat with it is not copied, and adding it again stores nothing', async () => {
      const organisation = friend('a', { sex: '3' })
      const written = await add(organisation, ({ M_action }) => (M_action === 'TianJia' ? { id: 'x' } : {}))
      expect(written).toMatchObject([{ tbname: 'T_groupBook', contentObj: { nickname: 'a', gid: 'firm' } }])
      expect(JSON.stringify(written)).not.toContain('秘密')
      // The one write is still that of the first `add`: this time the query reports a contact that
      // exists, so nothing follows it.
      expect(await add(organisation, () => ({ affectedDocs: 1 }))).toHaveLength(1)
      expect(toast).toHaveBeenLastCalledWith('已经存在')
    })

    test('a person joins the staff only if the user has founded the company', async () => {
      // The query finds the company with nobody invited. Other requests get both `id`, which the
      // new staff record needs, and `updated`, which the invitation needs.
      const asFounder = ({ M_action }: Datar) =>
        M_action === 'ChaXun' ? { data: [{ p_ids: '' }] } : { id: 'x', updated: 1 }
      expect((await add(friend('a'), asFounder)).map(({ tbname }) => tbname)).toEqual(['T_staff', 'T_group'])
      expect(toast).toHaveBeenLastCalledWith('添加成功，等待对方接受')
      // Otherwise the two writes of the founder would be counted again below.
      vi.clearAllMocks()
      expect(await add(friend('a'), () => ({ data: [] }))).toEqual([])
    })

    test('if a person’s staff record can’t be stored, he is not invited, so that the user can try again', async () => {
      // The company could be updated here, but the staff record gets no `id`. So only the order of
      // the two writes keeps the invitation from being sent.
      const refused = ({ tbname }: Datar) => (tbname === 'T_group' ? { data: [{ p_ids: '' }], updated: 1 } : {})
      expect((await add(friend('a'), refused)).map(({ tbname }) => tbname)).toEqual(['T_staff'])
      expect(toast).toHaveBeenLastCalledWith('添加失败')
    })
  })
})

describe('the card on which the user keeps his notes about a friend', () => {
  // The form loads its friend in `usedInPar`, so the answer of `rowsOf` must be set before that
  // call; it holds for one call only.
  const edit = async (one: Doc) => {
    vi.mocked(rowsOf).mockResolvedValueOnce([one])
    const fa = Object.assign(pageData(friends), { Col: { _id: one._id } })
    const { instance } = await mount(EditMaster, {}, { fa })
    await instance.usedInPar()
    return instance
  }

  // None of these remarks is a list with a card in it, so `cardFor` builds a new one from the
  // friend's own fields.
  test.each(['', undefined, '老客户'])(
    'a new card begins with what the friend says of himself (%s)',
    async (remark) => {
      const payAccount = [{ payName: '', usName: 'a', account: '' }]
      expect((await edit(friend('a', { remark }))).myCol).toMatchObject({
        nickname: 'a',
        telphone: '1',
        address: '',
        payAccount,
      })
    },
  )

  test('a stored card opens with its values, and is saved into `remark` again', async () => {
    // `payAccount` is stored as a single object here, and the form must turn it into a list of
    // one.
    const instance = await edit(friend('a', { remark: [{ nickname: '王', payAccount: { payName: '银行' } }] }))
    expect(instance.myCol).toMatchObject({ nickname: '王', payAccount: [{ payName: '银行' }] })
    await instance.UpdateAll()
    expect(changeFriends).toHaveBeenCalledWith({ _id: 'a' }, { remark: [expect.objectContaining({ nickname: '王' })] })
    expect(modal).not.toHaveBeenCalled()
  })

  test('after typing a wrong value the user reads what is wrong with it, and the field is emptied', async () => {
    const instance = await edit(friend('a', { remark: [{ nickname: '王师傅的门窗店' }] }))
    await instance.valueCheck(0, 0)
    expect(modal).toHaveBeenCalledWith(expect.objectContaining({ content: expect.stringContaining('公司简称') }))
    expect(instance.myCol.nickname).toBe('')
  })
})
