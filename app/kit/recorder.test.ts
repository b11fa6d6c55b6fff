/*
 * Starts a recorder where `mediaDevices` exists but `AudioWorkletNode` does not, so that `record`
 * throws before it asks for the microphone.
 */
import { expect, test, vi } from 'vitest'
import { voiceRecorder } from './recorder.ts'

test('a user whose iPhone is too old for recordings is told to update the system, and the microphone stays closed', async () => {
  const getUserMedia = vi.fn(async () => ({ getTracks: () => [] }))
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
  vi.stubGlobal('fetch', async () => undefined)
  const failed = vi.fn()
  voiceRecorder({ started: () => {}, stopped: () => {}, failed }).start()
  // `start` returns at once, and the failure is reported only later.
  await vi.waitFor(() => expect(failed).toHaveBeenCalledWith(expect.stringContaining('更新系统')))
  expect(getUserMedia).not.toHaveBeenCalled()
})
