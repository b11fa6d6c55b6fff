/*
 * Runs saves against a mocked `call` and reads back which writes went out, what the user was told
 * and whether he can go on typing. A test builds a form, queues the server's answers, saves, and
 * then filters the plain writes out of all calls; the answers must be queued before the save that
 * uses them. Many tests begin with a save whose answer was lost: the form first asks about that
 * save, and the reply decides whether it sends a correction, the whole record again, or nothing.
 * The mocks and `da` are shared by all tests.
 */
import { reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import { col } from '#app/words/columns.ts'
import { CORRECTS_KEY, RECORD_KEY, SEEN_FIELDS } from '#model/request.ts'
import { RIGHTS_CHANGES } from '#model/rights.ts'
import type { Datar, Doc } from '#model/request.ts'
import { da } from '#app/common/data/da.ts'
import { GONE, MAYBE_STORED } from '#app/common/request/failure.ts'
import { SENT_KEY } from '#app/common/record/setSave.ts'
import { on as listen } from '#app/kit/bus.ts'
import { modal, toast, waitFor } from '#app/kit/dialogs.ts'
import { call, CloudError } from '#app/kit/cloud.ts'
import type { Life } from '#app/kit/life.ts'
import { tellSaved } from './after-save.ts'
import { editorState } from './editor.ts'
import { finishLastSave, saveRecord } from './save.ts'
import { finishAndCheck } from './checks.ts'

// Records pass the checks by default. A test that needs a refusal or a message sets its own answer
// for one call.
vi.mock('./checks.ts', () => ({ finishAndCheck: vi.fn(async () => true) }))
vi.mock('#app/common/request/request.ts', () => ({ rowsOf: vi.fn(), request: async () => true, zuvData: vi.fn() }))
// The rest of the module stays real, so the tests throw the same `CloudError` class that the other
// modules import from it.
vi.mock('#app/kit/cloud.ts', async (original) => ({ ...(await original<object>()), call: vi.fn() }))
vi.mock('#app/kit/phone.ts', () => ({ hideKeyboard: () => {} }))
/**
 * Vitest lifts `vi.mock` above ordinary declarations, so a plain constant might not exist yet when
 * the factory below uses it.
 */
const say = vi.hoisted(() => vi.fn())
// `waitFor` runs a function with `say` and gives anything else straight back, so a promise is
// simply awaited. A call of `say` later counts as the waiting sign being shown.
vi.mock('#app/kit/dialogs.ts', () => ({
  toast: vi.fn(),
  modal: vi.fn(),
  waitFor: vi.fn((work: unknown) => (typeof work === 'function' ? work(say) : work)),
}))

const columns = [col('name', '名称', 'text'), col('code', '编码', 'text'), col('up_time', '更新时间', 'calendar')]
/**
 * `more` is spread last, so a test can replace parts such as `loaded` or `$life`. Its `columns`
 * also go into `tb_options`.
 */
const editor = (more: Doc = {}): any => ({
  fa: {
    tbname: 'T_x',
    mainID: 'gid',
    headArr: [columns.map(({ title }) => title), columns.map(({ id }) => id), []],
    tb_options: { tbname: '部组', columns: more.columns ?? columns },
    tool: { save: { check: true } },
    memory: {},
  },
  ...editorState({} as Life),
  locked: false,
  tellPage: vi.fn(),
  leadToField: vi.fn(() => true),
  focusedField: () => '',
  $life: { ended: false },
  $page: { isFront: () => true, leave: (go: () => unknown) => go() },
  ...more,
})
/** Only plain writes: saves of records with lines go to `setSave`, without an `M_action`. */
const sentSaves = () =>
  vi
    .mocked(call)
    .mock.calls.map(([, payload]) => payload as Datar & { contentObj: Doc })
    .filter(({ M_action, asks }) => ['TianJia', 'XiuGai'].includes(M_action) && !asks)
/**
 * Each answer serves one call, in the order of queueing. A save that first asks about a lost one
 * therefore needs two: one for the question, one for the write.
 */
const answers = (data: Doc) => vi.mocked(call).mockResolvedValueOnce({ data })
/**
 * The copy in `form` is taken before the mark is set, so it holds the fields as they were sent.
 * What a test changes in the record afterwards differs from that copy and counts as a correction.
 */
const loseAnswer = (record: Doc, payload: Doc = {}) =>
  (record[SENT_KEY] = { name: 'ZSGC', payload, form: { ...record } })
/**
 * The reset also drops answers that are still queued; otherwise the next call would get one of
 * them in spite of the dead network.
 */
const goOffline = () => vi.mocked(call).mockReset().mockRejectedValue(new CloudError('连接失败', 0))
const actions = () => sentSaves().map(({ M_action }) => M_action)
/**
 * Gives a function, so that the rejected promise is made only when a test replies with it. Made
 * while the table of cases is built, it would be reported as an unhandled rejection.
 */
const failed = (status: number) => () => Promise.reject(new CloudError('', status))
const eventsToPage = (form: any) => form.tellPage.mock.calls.map(([, kind]: string[]) => kind)
const arrived = { data: { id: 'r1' } }

/** A form whose last save got no answer. That save sent the given name; the form now shows the name 采购部. */
function formWithLostAnswer(name: string, more: Doc = {}) {
  const record: Doc = { _id: '', name, code: 'C1' }
  loseAnswer(record, { saveKey: 'k' })
  // If the given name is 采购部, too, nothing has changed since the lost save. With 采够部 the form
  // holds a correction.
  record.name = '采购部'
  let reply: (answer: unknown) => void = () => {}
  // The first call, the question about the lost save, hangs until the test calls `reply`. The
  // promise's function runs at once, so `reply` is already the real one when it is returned. Later
  // calls get both `id` and `updated`, which suits a new record as well as a change.
  vi.mocked(call)
    .mockReturnValueOnce(new Promise((resolve) => (reply = resolve)))
    .mockResolvedValue({ data: { id: 'r1', updated: 1 } })
  return { record, form: reactive(editor({ myCol: record, ...more })), reply }
}

beforeEach(() => {
  // A reset, not just a clear: it also removes answers and lasting behaviour that an earlier test
  // has left behind.
  vi.mocked(call).mockReset()
  vi.mocked(toast).mockClear()
  da.gid = 'ours'
  da.userInfo = { nickname: '李' }
})

test('two taps store a new record once, and the server learns which number the form has made', async () => {
  const form = editor({ generated: { code: 'CGB0' } })
  const record: Doc = { _id: '', name: '采购部', code: 'CGB0', [RECORD_KEY]: 'k' }
  answers({ id: 'r1' })
  // Both saves begin before the server has answered, and only one answer is queued. The second tap
  // must not lead to a write of its own.
  expect((await Promise.all([saveRecord(form, '', record), saveRecord(form, '', record)]))[0]).toBe(record)
  // The code equals the one in `generated`, so it is reported as made by the form. A code that
  // differs from it counts as typed and is not reported.
  expect(sentSaves()).toMatchObject([{ M_action: 'TianJia', contentObj: { name: '采购部', form_numbers: ['code'] } }])
  const { saveKey, contentObj } = sentSaves()[0]!
  expect((contentObj as Doc)[RECORD_KEY]).toBe(saveKey)
  expect(record._id).toBe('r1')
  expect(form.tellPage).toHaveBeenCalledWith(-1, 'listEvent', record, 'name')
})

test('after a lost answer a correction changes the stored record', async () => {
  const form = editor()
  const record: Doc = { _id: '', name: '采够部', code: 'C1' }
  loseAnswer(record, { saveKey: 'k' })
  record.name = '采购部'
  goOffline()
  await saveRecord(form, '', record)
  expect(toast).toHaveBeenLastCalledWith(MAYBE_STORED)
  // Clearing forgets the calls but keeps the dead network as the fallback, so `calls[0]` below is
  // the question of the second attempt.
  vi.mocked(call).mockClear()
  answers({ id: 'r1' })
  answers({ updated: 1 })
  await saveRecord(form, '', record)
  expect(vi.mocked(call).mock.calls[0]).toEqual(['ZSGC', { saveKey: 'k', asks: true }])
  // The change names the key of the save that it corrects. The code is as it was in that save, so
  // it is left out.
  const contentObj = { name: '采购部', [CORRECTS_KEY]: ['k'] }
  expect(sentSaves()).toMatchObject([{ M_action: 'XiuGai', matchObj: { _id: 'r1' }, contentObj }])
  expect(sentSaves()[0]!.contentObj).not.toHaveProperty('code')
})

test('a save whose answer comes late is sent once, and closes its form', async () => {
  const form = editor()
  const record: Doc = { _id: '', name: '采购部', code: 'C1' }
  loseAnswer(record)
  // The record is still as it was sent, so learning its id is enough and no write follows. The
  // stored code C2 replaces the form's C1.
  answers({ id: 'r1', data: [{ code: 'C2' }] })
  expect(await saveRecord(form, '', record)).toMatchObject({ _id: 'r1', code: 'C2' })
  expect(sentSaves()).toEqual([])
  expect(form.tellPage).toHaveBeenCalledWith(-1, 'listEvent', record, 'name')
})

test.each([
  ['has stored the record', '采购部', () => arrived, [], '操作已完成！'],
  ['has stored the record, which the user has corrected since', '采够部', () => arrived, ['XiuGai'], '操作已完成！'],
  ['has stored nothing', '采购部', failed(410), ['TianJia'], '操作已完成！'],
  ['does not answer', '采购部', failed(0), [], MAYBE_STORED],
])(
  'the user taps 保存 while the form asks whether its last save has arrived, and the server %s: no record is stored twice',
  async (_, name, answer, sends, says) => {
    // Only 采够部 differs from the name now shown, so only that case needs a change. After status 410
    // the record goes out as a new one, and after status 0 nothing is sent, because it may be
    // stored already.
    const { record, form, reply } = formWithLostAnswer(name)
    vi.mocked(waitFor).mockClear()
    void finishLastSave(form, { isLeaving: false })
    await expect.poll(() => call).toHaveBeenCalled()
    // As long as the form asks on its own, the user is not held up: he can type, the save button
    // works and no waiting sign is shown.
    expect([form.phase, form.fa.tool.save.check, vi.mocked(waitFor).mock.calls]).toEqual(['typing', true, []])
    const taps = [saveRecord(form, '', record), saveRecord(form, '', record)]
    expect(waitFor).toHaveBeenCalled()
    reply(answer())
    await Promise.all(taps)
    expect([actions(), vi.mocked(toast).mock.calls]).toEqual([sends, [[says]]])
    expect([eventsToPage(form).length, form.phase]).toEqual([says === MAYBE_STORED ? 0 : 1, 'typing'])
    // The two taps must wait for the question that is already under way instead of asking again.
    expect(vi.mocked(call).mock.calls.filter(([, { asks }]: any) => asks)).toHaveLength(1)
  },
)

test('back in the network, the user reads that his record is stored, and a form behind another page stays open', async () => {
  const { form, reply } = formWithLostAnswer('采购部', { $page: { isFront: () => false } })
  const heard = vi.fn()
  // The news of a save could also travel over the bus, so the test listens there as well as at
  // `tellPage`. Neither may carry it while another page is in front.
  const stop = listen('listEvent', heard)
  void finishLastSave(form, { isLeaving: false })
  reply(arrived)
  await expect.poll(() => vi.mocked(toast).mock.calls).toEqual([['操作已完成！']])
  stop()
  expect([eventsToPage(form), heard.mock.calls, form.fa.tool.save.check]).toEqual([[], [], true])
})

test('if a picture is still being uploaded when the late answer comes, the form saves once more', async () => {
  // The name equals the one that was sent, so the running upload alone is the reason for the
  // second write. The id is known by then, which makes it a change and not a new record.
  const { record, form, reply } = formWithLostAnswer('采购部', { runningUploads: 1 })
  const saved = saveRecord(form, '', record)
  reply(arrived)
  expect([await saved, actions()]).toMatchObject([{ _id: 'r1' }, ['XiuGai']])
})

test('if the server does not say whether the last save has arrived, the form asks again within ten seconds', async () => {
  vi.useFakeTimers()
  const { record, form } = formWithLostAnswer('采购部')
  // This answer is queued behind the promise that is never resolved here, so only a second
  // question can get it. The form has to give up the first one by itself.
  vi.mocked(call).mockResolvedValueOnce(arrived)
  const saved = saveRecord(form, '', record)
  // The async variant also lets promise callbacks run between the timers; without them the second
  // question could not get under way.
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect([form.phase, await saved]).toMatchObject(['typing', { _id: 'r1' }])
})

test('a user who begins to leave a form, but taps the waiting sign away, can still save', async () => {
  const { record, form, reply } = formWithLostAnswer('采够部')
  const waited = finishLastSave(form, { isLeaving: true })
  // The third argument of `waitFor` is the function to call when the user taps the sign away. The
  // question itself is still open then, and its answer comes only after the next save has begun.
  const tapSignAway = vi.mocked(waitFor).mock.lastCall![2]!
  tapSignAway()
  await waited
  expect(form.phase).toBe('typing')
  const saved = saveRecord(form, '', record)
  reply(arrived)
  expect(await saved).toMatchObject({ _id: 'r1' })
  expect(sentSaves()).toMatchObject([{ M_action: 'XiuGai' }])
})

test.each([
  ['stays in the draft', '_id', [], []],
  ['is stored if the form keeps no drafts', 'addId', [], ['XiuGai']],
  [
    'is stored if the form began with lines that he had picked on the page before: such a form restores no draft',
    'selDetailId',
    ['detail'],
    ['XiuGai'],
  ],
])(
  'the user corrects a save that got no answer, saves again and closes the form: his correction %s',
  async (_, opid, filledBefore, sends) => {
    const { record, form, reply } = formWithLostAnswer('采够部', { filledBefore, $life: { ended: true } })
    // The form is closed before the answer comes, so the correction can live on only as a draft or
    // as a write. It is written when `opid` is not "_id", or when lines were filled in before;
    // dropping it would lose the user's change.
    form.fa.opid = opid
    const saved = saveRecord(form, '', record)
    reply(arrived)
    await saved
    expect(actions()).toEqual(sends)
  },
)

test.each([
  [false, 'navbar'],
  [true, 'listEvent'],
])(
  'after a late answer the user is offered a printer for his delivery, unless he is leaving: %j',
  async (isLeaving, event) => {
    const record: Doc = { _id: '', name: '一单', detail: [{ name: '运费' }] }
    const form = editor({ myCol: record })
    Object.assign(form.fa, { detail: { tbname: 'T_line' }, withoutPartner: true })
    // Here a real save loses its answer, so the code itself leaves behind what `finishLastSave`
    // later picks up.
    goOffline()
    await saveRecord(form, '', record, true)
    // A record with lines gets an answer of another shape: `id`, `record`, `lines` and `messages`
    // stand at the top, not under `data`.
    vi.mocked(call).mockResolvedValue({ id: 'v1', record: {}, lines: [{}], messages: [] })
    void finishLastSave(form, { isLeaving })
    await expect.poll(() => eventsToPage(form)).toEqual([event])
  },
)

test('the user removes the only line after a lost answer, and the server removes it, too', async () => {
  const form = editor()
  Object.assign(form.fa, { detail: { tbname: 'T_line' }, withoutPartner: true })
  form.fa.tb_options.columns = [...columns, col('detail', '明细', 'cardArray')]
  const record: Doc = { _id: '', name: '一单', detail: [{ name: '运费' }] }
  goOffline()
  await saveRecord(form, '', record)
  // The server has stored this line, as its answer shows with `l1`, but the form no longer has it.
  // The second save must therefore carry an empty `detail`, and name the key of the first save as
  // the one it corrects.
  record.detail.pop()
  const saved = { record: { save_key: 'k' }, lines: [{ _id: 'l1' }], messages: [] }
  vi.mocked(call).mockResolvedValue({ id: 'v1', ...saved })
  await saveRecord(form, '', record)
  expect(sentSaves()).toEqual([])
  const { saveKey } = vi.mocked(call).mock.calls[0]![1] as Doc
  expect(vi.mocked(call).mock.lastCall).toMatchObject([
    'setSave',
    { record: { _id: 'v1', save_key: 'k', detail: [], [CORRECTS_KEY]: [saveKey] } },
  ])
})

test('the server makes a number that the form could not make', async () => {
  const numbered = [...columns, col('jobNum', '工号', 'text', { funs: [{ name: 'jobNumber', param: {} }] })]
  answers({ id: 'r1' })
  await saveRecord(editor({ columns: numbered }), '', { name: '采购部', jobNum: '' })
  // The number is empty, yet its field is listed in `form_numbers`: that is how the server learns
  // that it has to make one.
  expect(sentSaves()[0]!.contentObj).toMatchObject({ jobNum: '', form_numbers: ['jobNum'] })
})

test('a user saves a new default record, but the old one stays marked as default: he is asked to save again, and can', async () => {
  const marked = [...columns, col('main_bit', '默认', 'radio')]
  answers({ id: 'r1' })
  // The first call has already stored the new record; this failure hits the call after it. The
  // form must then stay open and tell the page nothing, and the message of success must not
  // appear.
  vi.mocked(call).mockRejectedValueOnce(new Error('no network'))
  const form = editor({ columns: marked })
  await saveRecord(form, '', { name: '采购部', main_bit: '1' })
  expect(vi.mocked(toast).mock.calls.flat()).toEqual([expect.stringContaining('默认项没有取消')])
  expect([form.tellPage.mock.calls, form.fa.tool.save.check]).toEqual([[], true])
})

test('after a message to the user the waiting sign comes back, and covers the form until the record is stored', async () => {
  // Vitest numbers the calls of all mocks in one sequence, so a call of `say` can be compared with
  // a call of `toast`.
  const sign = say.mock.invocationCallOrder
  const said = vi.mocked(toast).mock.invocationCallOrder
  let isCovered = false
  vi.mocked(finishAndCheck).mockImplementationOnce(async () => (toast('售价随进价由 4 改为 5'), true))
  vi.mocked(call).mockImplementationOnce(async () => {
    // This is looked at while the record is on its way. After the save it would be too late,
    // because the closing message is a newer call of `toast`.
    isCovered = sign.at(-1)! > said.at(-1)!
    return { data: { id: 'r1' } }
  })
  await saveRecord(editor(), '', { name: '布' })
  expect(isCovered).toBe(true)
})

test('the server keeps a number that the user has typed', async () => {
  answers({ id: 'r1' })
  await saveRecord(editor({ generated: { code: 'CGB0' } }), '', { name: '采购部', code: 'C1' })
  expect(sentSaves()[0]!.contentObj).not.toHaveProperty('form_numbers')
})

test.each([
  ['the new name and the current time', columns, { name: '新', up_time: expect.any(Number) }],
  [
    'the new name, but not the current time if the form has a field for the time',
    [...columns.slice(0, 2), { ...columns[2]!, typed: true }],
    { name: '新' },
  ],
])('when a user changes the name of a record, the server gets %s', async (_, own, contentObj) => {
  const loaded = { _id: 'r1', name: '旧', code: 'A', nickname: '李', up_time: 5 }
  answers({ updated: 1 })
  await saveRecord(editor({ loaded, columns: own }), '', { ...loaded, name: '新' })
  const change = { tbname: 'T_x', M_action: 'XiuGai', matchObj: { _id: 'r1', gid: 'ours' }, contentObj }
  // `toEqual` also fails on surplus fields, so this shows that the unchanged code and nickname
  // stay out, and in the second case the time, too.
  expect(sentSaves()).toEqual([{ ...change, saveKey: expect.any(String) }])
})

test.each([
  ['a dead network', () => Promise.reject(new CloudError('连接失败', 0)), `连接失败\n${MAYBE_STORED}`],
  ['a record that is gone', () => Promise.resolve({ data: { updated: 0 } }), `记录未保存！\n${GONE}`],
])('after %s the form stays, and the user can save again', async (_, reply, message) => {
  const form = editor({ loaded: { _id: 'r1', name: '旧' } })
  const record: Doc = { _id: 'r1', name: '新' }
  // An answer with `updated: 0` is no error of the network: the server has found no record to
  // change, so the save must be reported as failed all the same.
  vi.mocked(call).mockImplementation(reply)
  expect(await saveRecord(form, '', record)).toBeUndefined()
  // A failed save has to undo what it switched off. If `da.myif` did not return to 1, the checks
  // of the forms would stay off.
  expect([record._id, record.name, form.phase, form.fa.tool.save.check, da.myif]).toEqual([
    'r1',
    '新',
    'typing',
    true,
    1,
  ])
  expect(vi.mocked(toast).mock.calls.flat()).toEqual([message])
  expect(form.tellPage).not.toHaveBeenCalled()
})

test.each([
  ['without a name', {}, { name: '' }],
  ['that the user may not change', { locked: true }, { name: '新' }],
  ['with a refused value', {}, { name: '新' }, false],
])('a record %s is not sent', async (_, more, record, isSettled = true) => {
  vi.mocked(finishAndCheck).mockResolvedValueOnce(isSettled)
  await saveRecord(editor(more), '', record)
  // A record that is turned down earlier never reaches `finishAndCheck`, and the answer queued for
  // it would leak into the next test. The reset drops it and then restores the default.
  vi.mocked(finishAndCheck).mockReset().mockResolvedValue(true)
  expect(call).not.toHaveBeenCalled()
})

test('a user is asked whether to overwrite a colleague’s amount, unless both have typed the same amount', async () => {
  const amounts = ['cost', 'price'].map((id) => col(id, id, 'number'))
  const form = editor({ columns: [...columns, ...amounts], loaded: { cost: 5, price: 10 } })
  // The error lists the server's present values in the order of the number columns: cost 6, price
  // 12. The user has typed 12 for the price as well, so the question is about the cost alone, 7
  // against 6.
  vi.mocked(call).mockRejectedValueOnce(new CloudError('cost已由5变为6，请核对', 409, ['6', '12']))
  await saveRecord(form, '', { _id: 'r1', name: '纸', cost: 7, price: 12 })
  expect(vi.mocked(modal).mock.lastCall![0].content).toBe('cost已由5变为6，请核对\n您填写的是7')
})

test.each([
  ['an empty form', {}, { name: '' }, '名称不能为空', 'name'],
  ['a name of spaces', {}, { name: '  ' }, '名称不能为空', 'name'],
  ['an account without a nickname', { nameColumn: 'nickname' }, {}, '昵称不能为空', 'nickname'],
])('a user who saves %s is led to the missing field', async (_, own, emptied, message, field) => {
  const form = editor({ columns: [...columns, col('nickname', '昵称', 'text')] })
  Object.assign(form.fa, own)
  // The nickname is empty in all three cases, but it is missed only where `nameColumn` names it.
  // Otherwise the name is the field that must be filled.
  await saveRecord(form, '', { _id: 'r1', name: '王', nickname: '', ...emptied })
  expect(toast).toHaveBeenLastCalledWith(message)
  expect(form.leadToField).toHaveBeenCalledWith(field)
  expect(sentSaves()).toEqual([])
})

test('the user reads that his number was taken, and which one the record has now', async () => {
  const numbered = [...columns, col('jobNum', '工号', 'text', { funs: [{ name: 'jobNumber', param: {} }] })]
  // The fields under `data` are as the server has stored them. 1002 differs from the 1001 that was
  // sent, so the user has to be told.
  answers({ id: 'r1', data: [{ jobNum: '1002' }] })
  const record: Doc = { name: '小满', jobNum: '1001' }
  await saveRecord(editor({ columns: numbered }), '', record)
  expect(record.jobNum).toBe('1002')
  expect(vi.mocked(modal).mock.lastCall![0].content).toBe('工号 1001 已被使用，改为 1002')
})

test.each([true, false])(
  'the user is asked only once whether to overwrite an amount that a colleague has changed; he says yes: %j',
  async (goesOn) => {
    const priced = [...columns, col('price', '单价', 'number'), col('amount', '借款金额', 'number')]
    const loaded = { _id: 'r1', name: '预支', price: 2, amount: 1000 }
    const form = editor({ loaded, columns: priced })
    vi.mocked(call)
      .mockRejectedValueOnce(new CloudError('借款金额已由1000变为150，请核对', 409, ['2', '150']))
      .mockResolvedValueOnce({ data: { updated: 1 } })
    vi.mocked(modal).mockResolvedValueOnce(goesOn)
    const save = () => saveRecord(form, '', { ...loaded, price: 3, amount: 1200 })
    // If the user says no, the first save gives nothing back and he taps again. If he says yes,
    // the save repeats itself and this second call is not made.
    if (!(await save())) await save()
    expect(vi.mocked(modal).mock.lastCall![0].content).toBe('借款金额已由1000变为150，请核对\n您填写的是1200')
    const seen = sentSaves().map(({ contentObj }) => (contentObj as Doc)[SEEN_FIELDS])
    // The second write gives 150 as the amount that the user has seen, no longer 1000. So he is
    // not asked again about a value he already knows.
    expect(seen).toEqual([
      { price: 2, amount: 1000 },
      { price: 2, amount: 150 },
    ])
  },
)

test('a save of a position sends only the rights that the user has changed', async () => {
  const held = [...columns, col('permission', '权限管理', 'selArray')]
  const entry = (tbname: string, add: boolean) => ({ tbname, permission: { look: true, add, edit: false, del: false } })
  const save = async (before: unknown, permission: unknown) => {
    answers({ updated: 1 })
    const loaded = { _id: 'r1', name: '会计', permission: before }
    await saveRecord(editor({ loaded: { ...loaded }, columns: held }), '', { ...loaded, permission })
    return sentSaves().at(-1)!.contentObj as Doc
  }
  // The entry for T_a is equal in both lists, so only the one for T_b goes out. The whole list is
  // not sent, which leaves a colleague's changes to other entries alone.
  const changed = await save([entry('T_a', true), entry('T_b', true)], [entry('T_a', true), entry('T_b', false)])
  expect(changed[RIGHTS_CHANGES]).toEqual([entry('T_b', false)])
  expect(changed).not.toHaveProperty('permission')
  // From '' to an empty list is still a change, and sends an empty list of changes. From '' to ''
  // nothing is sent at all.
  expect((await save('', []))[RIGHTS_CHANGES]).toEqual([])
  expect(await save('', '')).not.toHaveProperty(RIGHTS_CHANGES)
})

test.each([
  [undefined, ['没有商品']],
  [[{ quantity: '2' }], []],
  [[{ quantity: 2 }, { quantity: '' }, { quantity: 0 }], ['第2、3项没有数量']],
])('a user who saves a delivery with the lines %j reads %j', (detail, lacks) => {
  const lines = { symbols: '-', tb_options: { columns: [col('quantity', '数量', 'number')] } }
  tellSaved({ detail: lines, quote: { cardNumBoxshow: true } } as any, { detail })
  // Lines are counted from 1, and a quantity of '' or 0 is missing while the text '2' is not: of
  // 2, '' and 0 the second and third are named.
  expect(vi.mocked(toast).mock.calls.flat()).toEqual(['操作已完成！', ...lacks])
})
