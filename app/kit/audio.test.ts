/*
 * Checks, with a fake Audio class and audio session, that a voice message switches the session to
 * 'auto' and that its end, even if signalled twice, brings 'ambient' back.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { backgroundPlayer, recordingPlayer } from './audio.ts'

afterEach(() => void vi.unstubAllGlobals())

test('the user’s own music goes on beside the silent track, and stops for a recording that he plays', () => {
  const audioSession = { type: 'auto' }
  vi.stubGlobal('navigator', { audioSession })
  const players: { play: unknown; onended?: () => void }[] = []
  vi.stubGlobal(
    'Audio',
    class {
      play = () => Promise.resolve()
      pause() {}
      constructor() {
        players.push(this)
      }
    },
  )
  const silence = backgroundPlayer({ ended() {}, troubled() {} })
  const recording = recordingPlayer(
    () => {},
    () => {},
  )
  silence.play('silence.mp3')
  expect(audioSession.type).toBe('ambient')
  recording.play('voice.mp3')
  // Starting the silent track sets the session type again, which must stay 'auto' while a voice
  // message counts.
  silence.play('silence.mp3')
  expect(audioSession.type).toBe('auto')
  // The silent track's player was constructed first, so index 1 is the recording.
  players[1]!.onended!()
  // the chat page calls `stop` when the user closes it, even if the voice message has already ended
  recording.stop()
  expect(audioSession.type).toBe('ambient')
})
