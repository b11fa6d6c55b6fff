/** Fetches a whole file. The network may be slow, but the fetch fails if nothing arrives for too long. */
import { CloudError, noteLoss } from './cloud.ts'

/** A phone that changes between networks is silent for less. */
const SILENCE = 20_000

export async function fetchWhole(address: string, failure: string): Promise<Blob> {
  const ending = new AbortController()
  let timer: ReturnType<typeof setTimeout>
  const heard = () => {
    clearTimeout(timer)
    timer = setTimeout(() => ending.abort(), SILENCE)
  }
  heard()
  try {
    const response = await fetch(address, { signal: ending.signal })
    if (!response.ok) throw new CloudError(failure, response.status)
    const parts: BlobPart[] = []
    const reader = response.body!.getReader()
    for (let part = await reader.read(); !part.done; part = await reader.read()) {
      parts.push(part.value)
      heard()
    }
    return new Blob(parts, { type: response.headers.get('content-type') ?? '' })
  } catch (error) {
    if (error instanceof CloudError && error.status < 500) throw error
    noteLoss()
    throw error instanceof CloudError ? error : new CloudError(failure, 0)
  } finally {
    clearTimeout(timer!)
  }
}
