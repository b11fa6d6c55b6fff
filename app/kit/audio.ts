/** Plays notices, voice messages, and the silent track that keeps the app, or its tab in a browser, running unseen. */
import { askPhone, system } from './bridge.ts'

export interface Player {
  play: (address: string) => void
}

let voices = 0

/** With "ambient" an iPhone lets the user's own music play on, but gives no microphone: voice messages need "auto". */
function shareSound() {
  const { audioSession } = navigator as { audioSession?: { type: string } }
  if (audioSession) audioSession.type = voices ? 'auto' : 'ambient'
}

/** Called before a voice message is played or recorded. Returns the function to call afterwards. */
export function startVoiceMode() {
  voices++
  shareSound()
  let isOver = false
  return () => {
    if (isOver) return
    isOver = true
    voices--
    shareSound()
  }
}

/** A new sound replaces the one that plays. If the browser refuses to play a sound, the user hears nothing. */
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

/** `over` is called when the voice message ends, is stopped or fails. If its file does not load, `failed` follows. */
export function recordingPlayer(over: () => void, failed: () => void) {
  const player = new Audio()
  let endVoiceMode = () => {}
  const end = () => {
    // a player whose file did not load would count as busy
    player.pause()
    endVoiceMode()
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
      endVoiceMode()
      endVoiceMode = startVoiceMode()
      player.src = address
      player.play().catch(end)
    },
    stop: end,
  }
}

export interface Background {
  ended: () => void
  /** The track has stopped in the middle, or waits for data. */
  troubled: () => void
}

/** Plays the silent track once, and on Android without end. If the browser refuses, the next tap starts the track. */
export function backgroundPlayer({ ended, troubled }: Background): Player {
  if (system === 'android') return { play: repeatOnPhone }
  const player = new Audio()
  let isPlaying = false
  const trouble = () => {
    if (isPlaying) troubled()
    isPlaying = false
  }
  player.onplaying = () => (isPlaying = true)
  player.onwaiting = player.onerror = trouble
  player.onended = () => {
    isPlaying = false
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

/**
 * Android silences a page in the background, so the phone itself repeats the track. The phone can start it only while
 * the app is in front.
 */
const repeatOnPhone = (address: string) => void askPhone('Phone', 'playOn', { address }).catch(console.warn)
