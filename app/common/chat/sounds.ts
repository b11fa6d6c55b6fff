import { backgroundPlayer, shortSounds } from '#app/kit/audio.ts'
import { later } from '#app/kit/life.ts'
import { da } from '#app/common/data/da.ts'

const PAUSE = 3000

const names = [
  '14113--test.mp3',
  '14392--test.wav',
  'A3055-test.mp3',
  'Camcorder_start_5.wav',
  'Global-test.wav',
  'KbdFunction.wav',
  'MSG.wav',
  'chimes.wav',
  'do.mp3',
  'dongdongdong.mp3',
  'incoming_im-test.wav',
  'noSound.mp3',
  'renwuwancheng.mp3',
  'tie-test.mp3',
]

export const soundFiles: Record<string, string> = Object.fromEntries(
  names.map((name) => [`./${name}`, `/sounds/${name}`]),
)

const short = shortSounds()

/** Plays a short sound, by default the one for a new message. */
export function Audio(name = '') {
  short.play(soundFiles[`./${name || 'renwuwancheng.mp3'}`]!)
}

/** Plays silence, so that the phone lets the app run in the background. If that fails, the user hears a sound. */
export function bgplay() {
  da.bgAudio ??= backgroundPlayer({ ended: () => later(PAUSE, bgplay), troubled: () => Audio('MSG.wav') })
  da.bgAudio.play(soundFiles['./noSound.mp3'])
}
