import { closeToast, showLoadingToast, showToast } from 'vant'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { hideLoading, loading, progressSign, toast, waitFor } from './dialogs.ts'

vi.mock('vant', () => ({ showToast: vi.fn(), showLoadingToast: vi.fn(), closeToast: vi.fn(), showDialog: vi.fn() }))
vi.mock('vant/es/dialog/style', () => ({}))
vi.mock('vant/es/toast/style', () => ({}))

beforeAll(() => void vi.useFakeTimers())
afterAll(() => void vi.useRealTimers())
const wait = (ms: number) => vi.advanceTimersByTime(ms)
/** What was said before has been read. */
beforeEach(() => {
  hideLoading()
  wait(60_000)
})

test.each([
  ['is said with the next', () => toast('没有打印机'), '已保存\n没有打印机'],
  ['is not said twice', () => toast('已保存'), '已保存'],
  ['comes back when the waiting sign goes', () => [loading(), wait(3000), hideLoading()], '已保存'],
  ['is said with the one behind the sign', () => [loading(), wait(3000), toast('没有打印机')], '已保存\n没有打印机'],
  ['gives way once it was read', () => [wait(1500), toast('没有打印机')], '没有打印机'],
])('a message that was just shown %s', (_, next, message) => {
  toast('已保存')
  vi.mocked(showToast).mockClear()
  next()
  expect(showToast).toHaveBeenLastCalledWith(expect.objectContaining({ message }))
})

test('all that there is to say of a save stands there until it can be read, whatever else is said meanwhile', () => {
  const notes = [1, 2, 3, 4, 5].map((place) => `第${place}项没有计入`)
  toast(notes.join('\n'))
  toast('已保存')
  wait(2000)
  toast('没有打印机')
  expect(showToast).toHaveBeenLastCalledWith(
    expect.objectContaining({ message: [...notes, '已保存', '没有打印机'].join('\n') }),
  )
})

test('whoever waits for long may go on with something else, and is not stopped again by the same work', () => {
  const left = vi.fn()
  loading('正在更新...', left)
  wait(9000)
  expect(showLoadingToast).toHaveBeenLastCalledWith(expect.objectContaining({ forbidClick: true }))
  wait(2000)
  const [{ message, onClose }] = vi.mocked(showLoadingToast).mock.lastCall as any
  expect(message).toContain('点这里先做别的')
  onClose()
  expect(left).toHaveBeenCalledOnce()
  hideLoading()
  expect(left).toHaveBeenCalledOnce()
})

test('work that tells how far it is does not stop whoever has left it', () => {
  const sign = progressSign()
  sign.show('上传中...10%')
  wait(10_000)
  ;(vi.mocked(showLoadingToast).mock.lastCall as any)[0].onClose()
  for (const said of [showLoadingToast, closeToast]) vi.mocked(said).mockClear()
  sign.show('上传中...20%')
  expect(showLoadingToast).not.toHaveBeenCalled()
  loading('正在更新...')
  sign.hide()
  expect(closeToast).not.toHaveBeenCalled()
})

test('work that somebody has left does not end the sign of what he does next', async () => {
  let end = () => {}
  const left = waitFor(new Promise<void>((resolve) => (end = resolve)), '正在导出')
  wait(10_000)
  ;(vi.mocked(showLoadingToast).mock.lastCall as any)[0].onClose()
  loading('正在更新...')
  vi.mocked(closeToast).mockClear()
  end()
  await left
  expect(closeToast).not.toHaveBeenCalled()
  hideLoading()
  expect(closeToast).toHaveBeenCalledOnce()
})
