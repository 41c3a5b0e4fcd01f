// Says that the user has made a Tarnbot and wants to talk to it: the drawer leads there.
type Listener = (tarnbotId: string) => void

const listeners = new Set<Listener>()

export function onTarnbotCreated(listener: Listener): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

export function tarnbotCreated(tarnbotId: string): void {
  for (const listener of [...listeners]) listener(tarnbotId)
}
