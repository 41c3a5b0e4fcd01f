// The messages on their way. Provisional: nothing is kept on the phone yet, every message is sent at once.
import type { OutgoingMessage } from '@/tarn/outgoing/outgoingMessage'

const NONE: readonly OutgoingMessage[] = []

export const outbox = {
  subscribe: (_listener: () => void) => () => {},
  /** First messages of new chats; the same list until something in it changed. */
  pendingStarts: () => NONE,
  hasUnsureOutgoing: (_conversationId: string) => false,
  /** Sends the chat's choice of model and mode that still waits, so that it counts for the next message. */
  flushSessionChoice: async (_conversationId: string): Promise<void> => {},
}
