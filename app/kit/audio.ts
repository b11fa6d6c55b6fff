/** Sounds: one for short notices, one that goes on in the background. */
import { askPhone, system } from './bridge.ts'

export interface Player {
  play: (address: string) => void
}

/** How much of what the user listens to or says himself is going on. */
let own = 0

/** On an iPhone a page that sounds stops the user's own music, unless it says that it mixes; then it can't hear him. */
function shareSound() {
  const { audioSession } = navigator as { audioSession?: { type: string } }
  if (audioSession) audioSession.type = own ? 'auto' : 'ambient'
}

/** For what shall be heard alone, or hears the user; returns its end. */
export function takeSound() {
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

/** A new sound takes the place of the one that plays. One that the browser refuses is over and done with. */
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

/** One recording at a time, to its end or until it is stopped; then it is over. `failed` hears of one that does not come. */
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
      giveBack = takeSound()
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
  /** It stopped by itself, or has to wait for its data in the middle. */
  troubled: () => void
}

/**
 * Browsers let nothing sound before the user has touched the page: the track then begins with the first touch. That is
 * no trouble, and neither is a track that still loads.
 */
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

/** Android lets a page play nothing behind other apps: the phone does it, without end, and only if it began in time. */
const playOn = (address: string) => void askPhone('Phone', 'playOn', { address }).catch(console.warn)
