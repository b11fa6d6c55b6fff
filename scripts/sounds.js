/** Makes the app's sounds, in `app/static/sounds/`: `node scripts/sounds.js` */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Mp3Encoder } from '@breezystack/lamejs'

const rate = 22050
const target = join(import.meta.dirname, '../app/static/sounds')

/** For each file: a voice, its notes and when each starts, and the length in seconds. The app uses only two files. */
const sounds = {
  'renwuwancheng.mp3': ['bell', 'G5@0 C6@0.11 E6@0.22', 1], // when a message arrives
  'MSG.wav': ['soft', 'A4@0 E4@0.18', 0.7], // when `noSound.mp3`, which keeps the app running, stops too early
  'chimes.wav': ['bell', 'E6@0 C6@0.16 D6@0.32 G5@0.48', 1.3],
  'do.mp3': ['bar', 'C5@0', 0.5],
  'dongdongdong.mp3': ['wood', 'E4@0 E4@0.17 E4@0.34', 0.6],
  'incoming_im-test.wav': ['bar', 'D5@0 A5@0.09', 0.5],
  'tie-test.mp3': ['bell', 'G6@0', 0.9],
  'Global-test.wav': ['soft', 'C5@0 E5@0.12 G5@0.24', 0.8],
  'KbdFunction.wav': ['key', 'G5@0', 0.08],
  'Camcorder_start_5.wav': ['soft', 'C6@0 C6@0.14', 0.5],
  '14113--test.mp3': ['bar', 'G4@0 C5@0.1 E5@0.2 G5@0.3', 0.8],
  '14392--test.wav': ['bar', 'E5@0 C5@0.12', 0.5],
  'A3055-test.mp3': ['bell', 'A5@0 D6@0.13', 0.9],
}

/**
 * For each voice: how loud its overtones are, and in how many seconds it fades.
 * Overtone 2 has twice the frequency of the note.
 */
const voices = {
  bell: { overtones: { 1: 1, 2.01: 0.45, 3.02: 0.2, 5.4: 0.08 }, fade: 0.28 },
  bar: { overtones: { 1: 1, 3.98: 0.22 }, fade: 0.11 },
  wood: { overtones: { 1: 1, 2.6: 0.5, 4.1: 0.2 }, fade: 0.035 },
  soft: { overtones: { 1: 1, 2: 0.15 }, fade: 0.16 },
  key: { overtones: { 1: 1, 1.7: 0.7, 3.3: 0.5 }, fade: 0.008 },
}

mkdirSync(target, { recursive: true })
for (const [file, sound] of Object.entries(sounds))
  writeFileSync(join(target, file), file.endsWith('.mp3') ? mp3(samplesOf(sound)) : wav(samplesOf(sound)))
// while a phone plays this silence, it lets the app run in the background; 12 seconds load fast in a weak network
writeFileSync(join(target, 'noSound.mp3'), mp3(new Int16Array(12 * 16000), { hertz: 16000, kilobits: 8 }))

function samplesOf([voice, notes, seconds]) {
  const { overtones, fade } = voices[voice]
  const samples = new Float64Array(seconds * rate)
  for (const note of notes.split(' ')) {
    const [name, start] = note.split('@')
    for (const [multiple, loudness] of Object.entries(overtones))
      ring(samples, { start: +start * rate, hertz: pitch(name) * multiple, loudness, fade: fade / Math.sqrt(multiple) })
  }
  const loudest = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0)
  const release = 0.02 * rate
  return Int16Array.from(
    samples,
    (sample, i) => (sample / loudest) * 20000 * Math.min(1, (samples.length - i) / release),
  )
}

function ring(samples, { start, hertz, loudness, fade }) {
  for (let i = Math.ceil(start); i < samples.length; i++) {
    const time = (i - start) / rate
    const swell = Math.min(1, time / 0.003)
    samples[i] += loudness * swell * Math.exp(-time / fade) * Math.sin(2 * Math.PI * hertz * time)
  }
}

/** "A4" is 440 Hz. The blanks between the letters are the black keys. */
function pitch([letter, octave]) {
  return 440 * 2 ** (octave - 4 + ('C D EF G A B'.indexOf(letter) - 9) / 12)
}

function wav(samples) {
  const header = Buffer.alloc(44)
  header.write('RIFF')
  header.writeUInt32LE(36 + samples.byteLength, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20)
  header.writeUInt16LE(1, 22)
  header.writeUInt32LE(rate, 24)
  header.writeUInt32LE(rate * 2, 28)
  header.writeUInt16LE(2, 32)
  header.writeUInt16LE(16, 34)
  header.write('data', 36)
  header.writeUInt32LE(samples.byteLength, 40)
  return Buffer.concat([header, Buffer.from(samples.buffer)])
}

function mp3(samples, { hertz, kilobits } = { hertz: rate, kilobits: 48 }) {
  const encoder = new Mp3Encoder(1, hertz, kilobits)
  return Buffer.concat([encoder.encodeBuffer(samples), encoder.flush()].map((part) => Buffer.from(part)))
}
