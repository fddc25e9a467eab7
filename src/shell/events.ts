type Handler = (data: any) => void

const handlers = new Map<string, Set<Handler>>()

/** Sends an app-wide event to all its listeners. */
export function emit(name: string, data: unknown = {}) {
  for (const handler of handlers.get(name) ?? []) handler(data)
}

/** Runs `handler` each time the app-wide event `name` is emitted. Returns a function that removes the handler. */
export function listen(name: string, handler: Handler) {
  const set = handlers.get(name) ?? new Set()
  handlers.set(name, set.add(handler))
  return () => void set.delete(handler)
}
