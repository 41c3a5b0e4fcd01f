// Messages that were just sent. Each message is shown until the computer reports a turn that contains it.
import { t } from '@/i18n'
import type { Turn, TurnItem } from '@/tarn/conversation/conversationTypes'
import { timeStampForNewTurn } from '@/tarn/conversation/timeStamp'
import { attachmentFiles } from '@/tarn/files/attachments'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { recentUserMessageIds } from '@/tarn/outgoing/outboxTurns'
import { sameList } from '@/tarn/reuseUnchangedItems'
import { isTarnbotConversation } from './useWorkspace'

export interface PendingEntry {
  readonly turn: Turn
  /** Id of the message, both on the phone and on the computer. */
  readonly messageId: string
  /** Set for the message that starts a chat. It counts as arrived as soon as the chat has any turns. */
  readonly startsChat?: true
}

interface SentMessage extends Omit<PendingEntry, 'turn'> {
  text: string
  attachments: readonly Attachment[]
  at: number
  /** The turns before this message. Their time decides whether the message gets a day stamp. */
  earlierTurns?: readonly Turn[] | null
  /** True if an earlier attempt may have arrived. */
  retry?: boolean | undefined
}

export function createPendingEntry(
  conversationId: string,
  { text, attachments, at, earlierTurns, retry, ...entry }: SentMessage,
): PendingEntry {
  const id = `pending:${entry.messageId}`
  // Arrange the files as the computer's own turn will, so that nothing moves when that turn replaces this one.
  const files = attachmentFiles(attachments.flatMap(({ uploaded }) => uploaded ?? []))
  const items: TurnItem[] = files.length > 0 ? [{ type: 'files', id: `${id}:files`, files, own: true }] : []
  const otherAttachmentCount = attachments.length - files.length
  if (text || otherAttachmentCount > 0 || files.length === 0)
    items.push({
      type: 'user',
      id,
      text,
      at,
      pending: retry ? 'unsure' : 'sending',
      ...(otherAttachmentCount > 0 && { attachments: otherAttachmentCount }),
    })
  if (isTarnbotConversation(conversationId)) items.push(thinkingHeader(id, at))
  return { turn: { id, items, copyText: '', ...timeStampForNewTurn(earlierTurns ?? [], at) }, ...entry }
}

/** Marks the message as received by the computer. */
export function markMessageDelivered({ turn, ...entry }: PendingEntry): PendingEntry {
  const items = turn.items.map((item): TurnItem => {
    if (item.type !== 'user') return item
    const { pending: _, ...deliveredItem } = item
    return deliveredItem
  })
  return { ...entry, turn: { ...turn, items } }
}

/**
 * Returns the entries whose messages are not among the computer's turns yet. If none of the messages has arrived,
 * returns the same list object.
 */
export function stillPending(
  entries: readonly PendingEntry[],
  turns: readonly Turn[],
): readonly PendingEntry[] {
  if (entries.length === 0) return entries
  const arrived = recentUserMessageIds(turns, entries.length)
  return sameList(
    entries,
    entries.filter(
      ({ messageId, startsChat }) => !arrived.has(messageId) && !(startsChat && turns.length > 0),
    ),
  )
}

/**
 * Header with the text "Thinking…". Only used for Tarnbots, which respond at once. Other agents may take a while to
 * start.
 */
function thinkingHeader(id: string, at: number): TurnItem {
  return {
    type: 'header',
    id: `${id}:header`,
    live: true,
    label: t('Thinking…'),
    startedAt: at,
    lastEventAt: at,
    workedMs: 0,
    model: '',
    harness: '',
    entries: [],
  }
}
