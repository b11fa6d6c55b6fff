/** Runs beside the sound itself, where there are no modules: hands on what the microphone hears, in pieces worth sending. */
/* global AudioWorkletProcessor, registerProcessor */
const PIECE = 4096

class Capture extends AudioWorkletProcessor {
  piece = new Float32Array(PIECE)
  filled = 0

  constructor() {
    super()
    this.port.onmessage = ({ data }) => {
      if (data !== 'end') {
        this.out = data
        return
      }
      this.hand()
      this.out?.postMessage(null)
      this.out = undefined
    }
  }

  process([[sound] = []]) {
    if (sound) {
      if (this.filled + sound.length > PIECE) this.hand()
      this.piece.set(sound, this.filled)
      this.filled += sound.length
    }
    return true
  }

  hand() {
    this.out?.postMessage(this.piece.slice(0, this.filled))
    this.filled = 0
  }
}

registerProcessor('capture', Capture)
