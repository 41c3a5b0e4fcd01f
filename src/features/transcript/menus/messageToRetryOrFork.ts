// Finds the message of a turn that an action applies to. Messages that only exist on this phone are skipped, because
// the computer doesn't know their ids.
import type { Turn, TurnItem, UserMessageItem } from '@/tarn/conversation/conversationTypes'

const LOCAL_ID = /^(?:pending|outbox):/

export function isOnComputer(messageId: string): boolean {
  return !LOCAL_ID.test(messageId)
}

export interface RetryTarget {
  messageId: string
  text: string
}

/**
 * Returns the user's last message in the turn, which is sent again for a retry. Null if that isn't possible, even if
 * there are earlier messages.
 */
export function retryTarget({ items }: Pick<Turn, 'items'>): RetryTarget | null {
  const last = items.findLast((item): item is UserMessageItem => item.type === 'user')
  if (!last || !isOnComputer(last.id) || last.text.trim() === '') return null
  return { messageId: last.id, text: last.text }
}

/**
 * Returns the last message that a fork of the chat includes. The fork always contains the complete turn, no matter
 * which message was pressed.
 */
export function forkBoundaryMessageId({ items }: Pick<Turn, 'items'>): string | undefined {
  const isMessage = ({ type }: TurnItem) => type === 'text' || type === 'user'
  return items.findLast(item => isMessage(item) && isOnComputer(item.id))?.id
}
