/** Sends the sound of the microphone to the writer. The build does not translate this file: old phones must read it. */
/* global AudioWorkletProcessor, registerProcessor */
const PIECE = 4096

class Capture extends AudioWorkletProcessor {
  constructor() {
    super()
    this.piece = new Float32Array(PIECE)
    this.filled = 0
    this.port.onmessage = ({ data }) => {
      if (data !== 'end') {
        this.out = data
        return
      }
      this.hand()
      if (this.out) this.out.postMessage(null)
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
    if (this.out) this.out.postMessage(this.piece.slice(0, this.filled))
    this.filled = 0
  }
}

registerProcessor('capture', Capture)
