/** App-wide events: synchronous, in the order of registration, one payload by reference. */
type Heard = (payload: any) => void

const heard = new Map<string, Heard[]>()

/** The returned function ends the listening. */
export function on(event: string, handler: Heard): () => void {
  heard.set(event, [...(heard.get(event) ?? []), handler])
  return () => off(event, handler)
}

export function once(event: string, handler: Heard): () => void {
  const stop = on(event, (payload) => {
    stop()
    handler(payload)
  })
  return stop
}

/** Without a handler all listeners of the event are removed. */
export function off(event: string, handler?: Heard) {
  const left = handler ? (heard.get(event) ?? []).filter((one) => one !== handler) : []
  if (left.length) heard.set(event, left)
  else heard.delete(event)
}

export function emit(event: string, payload?: unknown) {
  for (const handler of heard.get(event) ?? []) handler(payload)
}
