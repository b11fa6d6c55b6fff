/** Plays short notices, voice messages, and the silent track that keeps the app running behind others. */
import { askPhone, system } from './bridge.ts'

export interface Player {
  play: (address: string) => void
}

/** How many voice messages are being played or recorded just now. */
let own = 0

/** With "ambient" an iPhone lets the user's own music go on, but gives no microphone: voice messages need "auto". */
function shareSound() {
  const { audioSession } = navigator as { audioSession?: { type: string } }
  if (audioSession) audioSession.type = own ? 'auto' : 'ambient'
}

/** To be called before a voice message is played or recorded. Returns the function to call at its end. */
export function startVoiceMode() {
  own++
  shareSound()
  let isOver = false
  return () => {
    if (isOver) return
    isOver = true
    own--
    shareSound()
  }
}

/** A new sound takes the place of the one that plays. If the browser refuses to play one, nothing sounds. */
export function shortSounds(): Player {
  let player: HTMLAudioElement | undefined
  return {
    play(address) {
      player ??= new Audio()
      player.src = address
      player.play().catch(() => {})
    },
  }
}

/** Plays one recording at a time. `over` is called when it ends or is stopped, `failed` when its file does not come. */
export function recordingPlayer(over: () => void, failed: () => void) {
  const player = new Audio()
  let giveBack = () => {}
  const end = () => {
    giveBack()
    over()
  }
  player.onended = end
  player.onerror = () => {
    end()
    failed()
  }
  return {
    isIdle: () => player.paused,
    play(address: string) {
      giveBack()
      giveBack = startVoiceMode()
      player.src = address
      player.play().catch(end)
    },
    stop() {
      player.pause()
      end()
    },
  }
}

export interface Background {
  ended: () => void
  /** The track has broken off, or waits for data in the middle. */
  troubled: () => void
}

/** Plays the silent track. Browsers allow no sound before the user's first tap: the track then begins with that tap. */
export function backgroundPlayer({ ended, troubled }: Background): Player {
  if (system === 'android') return { play: playOn }
  const player = new Audio()
  let sounds = false
  const trouble = () => {
    if (sounds) troubled()
    sounds = false
  }
  player.onplaying = () => (sounds = true)
  player.onwaiting = player.onerror = trouble
  player.onended = () => {
    sounds = false
    ended()
  }
  const start = () =>
    player.play().catch((error) => {
      if (error?.name === 'NotAllowedError') addEventListener('click', start, { once: true })
    })
  return {
    play(address) {
      shareSound()
      player.src = address
      void start()
    },
  }
}

/** Android silences a page behind other apps. So the phone itself repeats the track, from when the app is in front. */
const playOn = (address: string) => void askPhone('Phone', 'playOn', { address }).catch(console.warn)
