/** Records voice messages as mp3. The sound goes from the microphone to a worker, which writes the file meanwhile. */
import { startVoiceMode } from './audio.ts'
import capture from './recorder.capture.js?url&no-inline'
import Writer from './recorder.writer.ts?worker'
import writing from './recorder.writer.ts?worker&url'

export interface RecorderReports {
  started: () => void
  /** There is no recording if the user stops before the microphone is open. */
  stopped: (recording?: File) => void
  failed: (reason: string) => void
}

export interface Recorder {
  start: () => void
  stop: () => void
}

interface Recording {
  end: () => Promise<File>
}

export function voiceRecorder(reports: RecorderReports): Recorder {
  /** Counts starts and stops, to close a microphone that opens only after the user has stopped. */
  let turn = 0
  let currentRecording: Recording | undefined
  // these files are loaded in advance, so that a slow network does not cut off the user's first words
  for (const part of [capture, writing]) void fetch(part).catch(() => {})
  const failed = (error: unknown) => reports.failed(reasons[(error as Error)?.name] ?? '录音失败，请重试！')
  return {
    start() {
      const thisTurn = ++turn
      record().then(
        (recording) => {
          if (thisTurn !== turn) return void recording.end()
          currentRecording = recording
          reports.started()
        },
        (error) => thisTurn === turn && failed(error),
      )
    },
    stop() {
      turn++
      const ended = currentRecording
      currentRecording = undefined
      if (ended) ended.end().then(reports.stopped, failed)
      else reports.stopped()
    },
  }
}

const reasons: Record<string, string> = {
  NotAllowedError: '没有麦克风权限，请在系统设置中允许使用麦克风',
  NotFoundError: '没有找到麦克风',
  NotReadableError: '麦克风正被其它应用使用',
  /** Browsers give the microphone only to pages that were loaded by https. */
  InsecureError: '当前连接不安全，浏览器不允许使用麦克风，请用 https 打开',
  /** Safari before 14.5 */
  OldSystemError: '系统版本过低，不能录音，请先更新系统',
}

async function record(): Promise<Recording> {
  const obstacle = !navigator.mediaDevices ? 'InsecureError' : !('AudioWorkletNode' in globalThis) && 'OldSystemError'
  if (obstacle) throw Object.assign(new Error(), { name: obstacle })
  const endVoiceMode = startVoiceMode()
  const sound = await navigator.mediaDevices.getUserMedia({ audio: { channelCount: 1 } }).catch((error) => {
    endVoiceMode()
    throw error
  })
  const context = new AudioContext()
  const writer = new Writer()
  const writerFailure = new Promise<never>((_, reject) => (writer.onerror = reject))
  writerFailure.catch(() => {}) // `end` reports it
  const close = () => {
    for (const track of sound.getTracks()) track.stop()
    void context.close()
    endVoiceMode()
    writer.terminate()
  }
  try {
    await context.audioWorklet.addModule(capture)
    const ear = new AudioWorkletNode(context, 'capture')
    const { port1, port2 } = new MessageChannel()
    ear.port.postMessage(port1, [port1])
    writer.postMessage({ rate: context.sampleRate, sound: port2 }, [port2])
    // browsers run only what is connected to the loudspeaker; this part is silent
    context.createMediaStreamSource(sound).connect(ear).connect(context.destination)
    await context.resume()
    return {
      end() {
        const written = new Promise<File>((resolve) => {
          writer.onmessage = ({ data }) => resolve(new File(data, `语音.mp3`, { type: 'audio/mpeg' }))
          ear.port.postMessage('end')
        })
        return Promise.race([written, writerFailure]).finally(close)
      },
    }
  } catch (error) {
    close()
    throw error
  }
}
