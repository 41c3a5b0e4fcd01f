// Event that is sent when the user starts to chat with a new Tarnbot. The drawer then opens the chat.
type Listener = (tarnbotId: string) => void

const listeners = new Set<Listener>()

export function onTarnbotCreated(listener: Listener): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}

/** Not called when the Tarnbot is created, but when the user presses "Start chatting". */
export function tarnbotCreated(tarnbotId: string): void {
  for (const listener of [...listeners]) listener(tarnbotId)
}
