import { Mp3Encoder } from '@breezystack/lamejs'

/** A web worker makes an mp3 while the user speaks. `null` marks the end of the sound: then the page gets the file. */

/** Enough for speech: a minute is a third of a megabyte. */
const KILOBITS = 48

onmessage = ({ data: { rate, sound } }: MessageEvent<{ rate: number; sound: MessagePort }>) => {
  const encoder = new Mp3Encoder(1, rate, KILOBITS)
  const parts: Uint8Array[] = []
  // the encoder reuses the memory that it returns
  const keep = (part: ArrayLike<number>) => part.length && parts.push(new Uint8Array(part))
  sound.onmessage = ({ data }: MessageEvent<Float32Array | null>) => {
    if (data) return void keep(encoder.encodeBuffer(samplesOf(data)))
    keep(encoder.flush())
    ;(self as unknown as Worker).postMessage(parts)
  }
}

const samplesOf = (sound: Float32Array) => Int16Array.from(sound, (one) => Math.max(-1, Math.min(1, one)) * 32767)
