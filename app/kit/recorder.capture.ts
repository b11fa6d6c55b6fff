/** Runs beside the sound itself: hands on what the microphone hears, in pieces that are worth sending. */
declare class AudioWorkletProcessor {
  readonly port: MessagePort
}
declare function registerProcessor(name: string, processor: unknown): void

const PIECE = 4096

class Capture extends AudioWorkletProcessor {
  piece = new Float32Array(PIECE)
  filled = 0
  out?: MessagePort

  constructor() {
    super()
    this.port.onmessage = ({ data }) => {
      if (data !== 'end') return void (this.out = data)
      // The rest of the sound must go out before the `null`, at which the writer finishes its
      // file.
      this.hand()
      this.out?.postMessage(null)
      this.out = undefined
    }
  }

  process([heard]: Float32Array[][]): boolean {
    const [sound] = heard ?? []
    if (sound) {
      // Blocks of 128 samples fill the piece after 32 calls; the 33rd hands on all 4096 first, as
      // `set` would throw beyond the end.
      if (this.filled + sound.length > PIECE) this.hand()
      this.piece.set(sound, this.filled)
      this.filled += sound.length
    }
    return true
  }

  hand() {
    // Until a port has come, the sound is dropped here.
    this.out?.postMessage(this.piece.slice(0, this.filled))
    this.filled = 0
  }
}

registerProcessor('capture', Capture)
