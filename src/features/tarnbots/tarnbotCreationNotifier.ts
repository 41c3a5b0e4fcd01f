// Event that is sent when the user has created a Tarnbot and wants to chat with it. The drawer then opens the chat.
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
