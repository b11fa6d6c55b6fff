import type { IncomingMessage } from 'node:http'
import { finished } from 'node:stream'

interface Pace {
  /** Within so many milliseconds … */
  every: number
  /** … so many bytes have to come: the weakest line brings more. */
  least: number
  /** Milliseconds for all of it. */
  longest: number
}

/** Ends a request whose sender has gone, or keeps it open on purpose. */
export function endSlowRequest(request: IncomingMessage, { every, least, longest }: Pace) {
  const { socket } = request
  const begin = performance.now()
  let before = socket.bytesRead
  const watch = setInterval(() => {
    const isLate = performance.now() - begin > longest
    if (isLate || socket.bytesRead - before < least) request.destroy()
    before = socket.bytesRead
  }, every)
  finished(request, () => clearInterval(watch))
}
