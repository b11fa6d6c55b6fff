import { Mp3Encoder } from '@breezystack/lamejs'

/** Enough for speech: a minute is a third of a megabyte. */
const KILOBITS = 48

onmessage = ({ data: { rate, sound } }: MessageEvent<{ rate: number; sound: MessagePort }>) => {
  const encoder = new Mp3Encoder(1, rate, KILOBITS)
  const parts: Uint8Array[] = []
  // the encoder reuses the memory that it returns
  const keep = (part: ArrayLike<number>) => part.length && parts.push(new Uint8Array(part))
  sound.onmessage = ({ data }: MessageEvent<Float32Array | null>) => {
    if (data)
      return void keep(encoder.encodeBuffer(Int16Array.from(data, (one) => Math.max(-1, Math.min(1, one)) * 32767)))
    keep(encoder.flush())
    ;(self as unknown as Worker).postMessage(parts)
  }
}
