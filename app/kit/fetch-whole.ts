/** Loads a user's file or a part of the app, and waits as long as data arrives, however slow the network is. */
import { CloudError, noteServerLost } from './cloud.ts'

/** Longer than a phone needs to change from one network to another. */
const LONGEST_SILENCE = 20_000

export async function fetchWhole(address: string, failure: string): Promise<Blob> {
  const ending = new AbortController()
  let timer: ReturnType<typeof setTimeout>
  const restartTimer = () => {
    clearTimeout(timer)
    timer = setTimeout(() => ending.abort(), LONGEST_SILENCE)
  }
  restartTimer()
  try {
    const response = await fetch(address, { signal: ending.signal })
    if (!response.ok) throw new CloudError(failure, response.status)
    const parts: BlobPart[] = []
    const reader = response.body!.getReader()
    for (let part = await reader.read(); !part.done; part = await reader.read()) {
      parts.push(part.value)
      restartTimer()
    }
    return new Blob(parts, { type: response.headers.get('content-type') ?? '' })
  } catch (error) {
    if (error instanceof CloudError && error.status < 500) throw error
    noteServerLost()
    throw error instanceof CloudError ? error : new CloudError(failure, 0)
  } finally {
    clearTimeout(timer!)
  }
}
