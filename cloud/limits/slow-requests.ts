import type { IncomingMessage } from 'node:http'
import { finished } from 'node:stream'

interface Pace {
  /** In each of these spans, in milliseconds, at least `least` bytes have to arrive. */
  every: number
  least: number
  /** The whole request has to arrive within this many milliseconds. */
  longest: number
}

/** Ends a request whose sender has lost his connection, or sends slowly on purpose to keep the server busy. */
export function endSlowRequest(request: IncomingMessage, { every, least, longest }: Pace) {
  const { socket } = request
  const begin = performance.now()
  let bytesBefore = socket.bytesRead
  const watch = setInterval(() => {
    const isLate = performance.now() - begin > longest
    if (isLate || socket.bytesRead - bytesBefore < least) request.destroy()
    bytesBefore = socket.bytesRead
  }, every)
  finished(request, () => clearInterval(watch))
}
