/** Events for the whole app. `emit` calls all handlers before it returns, in the order in which they were added. */
type Handler = (payload: any) => void

const handlers = new Map<string, Handler[]>()

export function on(event: string, handler: Handler): () => void {
  handlers.set(event, [...(handlers.get(event) ?? []), handler])
  return () => off(event, handler)
}

export function once(event: string, handler: Handler): () => void {
  const stop = on(event, (payload) => {
    stop()
    handler(payload)
  })
  return stop
}

export function off(event: string, handler?: Handler) {
  const remaining = handler ? (handlers.get(event) ?? []).filter((one) => one !== handler) : []
  if (remaining.length) handlers.set(event, remaining)
  else handlers.delete(event)
}

export function emit(event: string, payload?: unknown) {
  for (const handler of handlers.get(event) ?? []) handler(payload)
}
