/*
 * Checks how messages, questions and waiting signs share the screen, with Vant replaced by mocks
 * that draw nothing. Fake timers move the clock that decides whether a message has been read, when
 * work counts as slow and when the user may tap the sign away. The state under test belongs to the
 * module and outlives a single test, so it is reset before each one. The helpers start work that a
 * test ends by hand, and act on the latest sign that was shown.
 */
import { closeToast, showDialog, showLoadingToast, showToast } from 'vant'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { stopWaiting, modal, toast, waitBriefly, waitFor, type Say } from './dialogs.ts'

vi.mock('vant', () => ({ showToast: vi.fn(), showLoadingToast: vi.fn(), closeToast: vi.fn(), showDialog: vi.fn() }))
vi.mock('vant/es/dialog/style', () => ({}))
vi.mock('vant/es/toast/style', () => ({}))

beforeAll(() => void vi.useFakeTimers())
afterAll(() => void vi.useRealTimers())
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)
/** Each test begins with a user who has read all earlier messages, and waits for no work. */
beforeEach(async () => {
  // Taking the sign away can show covered messages again, so their reading time must pass
  // afterwards, and the mocks are cleared last.
  stopWaiting()
  await wait(60_000)
  vi.clearAllMocks()
})

/** Work that ends when the test says so, and may say how far it is. */
function begin(text?: string, onLeave?: () => void) {
  let end = () => {}
  let say: Say = () => {}
  // waitFor calls the work before its first await, so `say` and `end` are already set when `begin`
  // returns.
  const work = (heard: Say) => ((say = heard), new Promise<void>((resolve) => (end = resolve)))
  const done = waitFor(work, text, onLeave)
  return { say: (said?: string) => say(said), end: () => (end(), done) }
}
const sign = () => vi.mocked(showLoadingToast).mock.lastCall as any
/** The user has waited long enough, and taps on the sign. */
async function tapSign() {
  // Only the sign that replaces the first one after ten seconds has an `onClose`.
  await wait(10_000)
  sign()[0].onClose()
}

test.each([
  ['is shown with the next one', async () => toast('没有打印机'), '已保存\n没有打印机'],
  ['is not shown twice', async () => toast('已保存'), '已保存'],
  ['comes back when the waiting sign goes', () => (begin(), wait(3000).then(stopWaiting)), '已保存'],
  [
    'is shown with the next one, even if the waiting sign has covered it',
    () => (begin(), wait(3000).then(() => toast('没有打印机'))),
    '已保存\n没有打印机',
  ],
  [
    'gives way to the next one if the user has had time to read it',
    () => wait(1500).then(() => toast('没有打印机')),
    '没有打印机',
  ],
])('a message that was just shown %s', async (_, next, message) => {
  // Three letters fill one row, so this message counts as unread for 1000 ms: the last case waits
  // 1500 ms and no longer finds it.
  toast('已保存')
  vi.mocked(showToast).mockClear()
  await next()
  expect(showToast).toHaveBeenLastCalledWith(expect.objectContaining({ message }))
})

test('the user can read all messages about a save, though others follow at once', async () => {
  const notes = [1, 2, 3, 4, 5].map((place) => `第${place}项没有计入`)
  // The five notes are one message of five lines. With the two that follow, that makes three
  // messages, within the limit of four shown together.
  toast(notes.join('\n'))
  toast('已保存')
  await wait(2000)
  toast('没有打印机')
  expect(showToast).toHaveBeenLastCalledWith(
    expect.objectContaining({ message: [...notes, '已保存', '没有打印机'].join('\n') }),
  )
})

test('a user who has waited long goes on with something else, and the same work does not stop him again', async () => {
  const onLeave = vi.fn()
  const upload = begin('上传中...', onLeave)
  await wait(9000)
  expect(sign()[0]).toMatchObject({ forbidClick: true })
  await tapSign()
  expect(sign()[0].message).toContain('点这里先做别的')
  expect(onLeave).toHaveBeenCalledOnce()
  vi.clearAllMocks()
  // The upload still runs, but its wait is over, so a new text no longer brings up a sign.
  upload.say('上传中...20%')
  expect(showLoadingToast).not.toHaveBeenCalled()
  const next = begin('正在更新...')
  await upload.end()
  expect([closeToast, onLeave].map((one) => vi.mocked(one).mock.calls.length)).toEqual([0, 0])
  await next.end()
  expect(closeToast).toHaveBeenCalledOnce()
})

test('when inner work ends, the sign of the outer work comes back; a tap on the sign of inner work ends both waits', async () => {
  const onLeave = vi.fn()
  const save = begin('正在更新...', onLeave)
  const lines = begin('正在计算...')
  // The outer wait is covered: its new text is stored, and appears only once the inner work ends.
  save.say('正在保存...')
  expect(sign()[0].message).toBe('正在计算...')
  await lines.end()
  expect(sign()[0].message).toBe('正在保存...')
  begin('正在计算...')
  await tapSign()
  expect(onLeave).toHaveBeenCalledOnce()
})

test('the waiting sign makes room for a question, and comes back after the answer if the work is not done', async () => {
  let answer = () => {}
  vi.stubGlobal('addEventListener', vi.fn())
  vi.stubGlobal('removeEventListener', vi.fn())
  vi.mocked(showDialog).mockReturnValue(new Promise((resolve) => (answer = () => resolve('confirm'))) as any)
  const onLeave = vi.fn()
  begin('正在更新...', onLeave)
  const agreed = modal({ content: '是否继续？' })
  // The question opens only after the promise of the previous answer has resolved, so pending
  // promises must run first.
  await wait(0)
  expect(closeToast).toHaveBeenCalledOnce()
  answer()
  expect(await agreed).toBe(true)
  expect(showLoadingToast).toHaveBeenCalledTimes(2)
  expect([stopWaiting(), onLeave.mock.calls.length]).toEqual([true, 1])
  vi.unstubAllGlobals()
})

test('a quick answer shows no waiting sign; a user who stops waiting for a slow answer does not get it', async () => {
  expect(await waitBriefly(Promise.resolve(1))).toBe(1)
  await wait(1000)
  expect(showLoadingToast).not.toHaveBeenCalled()
  const slow = waitBriefly(new Promise(() => {}))
  // The sign appears after 400 ms, and only then do the ten seconds before a tap begin.
  await wait(400)
  await tapSign()
  expect(await slow).toBeUndefined()
})
