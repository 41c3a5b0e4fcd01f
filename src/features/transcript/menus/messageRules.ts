// Which message of a turn an action is about. Some messages are only on this phone yet: those the computer can't
// be asked about.
import type { Turn, TurnItem, UserMessageItem } from '@/tarn/conversation/types'

const LOCAL_ID = /^(?:pending|outbox):/

export function isOnComputer(messageId: string): boolean {
  return !LOCAL_ID.test(messageId)
}

export interface RetryTarget {
  messageId: string
  text: string
}

/** The message that is sent again to try a turn again: its last one or none. */
export function retryTarget({ items }: Pick<Turn, 'items'>): RetryTarget | null {
  const last = items.findLast((item): item is UserMessageItem => item.type === 'user')
  if (!last || !isOnComputer(last.id) || last.text.trim() === '') return null
  return { messageId: last.id, text: last.text }
}

/** A copy of the chat takes a turn whole: up to its last message, whichever was pressed. */
export function forkBoundaryMessageId({ items }: Pick<Turn, 'items'>): string | undefined {
  const isMessage = ({ type }: TurnItem) => type === 'text' || type === 'user'
  return items.findLast(item => isMessage(item) && isOnComputer(item.id))?.id
}
