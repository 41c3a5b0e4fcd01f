// Messages that were just sent, each shown until the computer's own turn with it arrives.
import { t } from '@/i18n'
import { timeStampForNextTurn } from '@/tarn/conversation/timeStamp'
import type { Turn, TurnItem } from '@/tarn/conversation/types'
import { attachmentFiles } from '@/tarn/files/attachments'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { recentUserMessageIds } from '@/tarn/outgoing/outboxTurns'
import { sameList } from '@/tarn/sameItems'
import { isTarnbotConversation } from './useWorkspace'

export interface PendingEntry {
  readonly turn: Turn
  /** The message has it at the computer, too. */
  readonly messageId: string
  /** Nothing can be told of its chat without it. */
  readonly startsChat?: true
}

interface SentMessage extends Omit<PendingEntry, 'turn'> {
  text: string
  attachments: readonly Attachment[]
  at: number
  /** What was said before: its time decides whether this gets a day stamp. */
  earlierTurns?: readonly Turn[] | null
  /** An earlier attempt may have arrived. */
  retry?: boolean | undefined
}

export function createPendingEntry(
  conversationId: string,
  { text, attachments, at, earlierTurns, retry, ...entry }: SentMessage,
): PendingEntry {
  const id = `pending:${entry.messageId}`
  // As the computer's own turn will have them, so that nothing moves when that comes.
  const files = attachmentFiles(attachments.flatMap(({ uploaded }) => uploaded ?? []))
  const items: TurnItem[] = files.length > 0 ? [{ type: 'files', id: `${id}:files`, files, own: true }] : []
  const others = attachments.length - files.length
  if (text || others > 0 || files.length === 0)
    items.push({
      type: 'user',
      id,
      text,
      at,
      pending: retry ? 'unsure' : 'sending',
      ...(others > 0 && { attachments: others }),
    })
  if (isTarnbotConversation(conversationId)) items.push(thinkingHeader(id, at))
  return { turn: { id, items, copyText: '', ...timeStampForNextTurn(earlierTurns ?? [], at) }, ...entry }
}

/** The computer has it. */
export function markMessageDelivered({ turn, ...entry }: PendingEntry): PendingEntry {
  const items = turn.items.map((item): TurnItem => {
    if (item.type !== 'user') return item
    const { pending: _, ...said } = item
    return said
  })
  return { ...entry, turn: { ...turn, items } }
}

/** Those whose messages are not among the computer's own turns yet; the same list when that is all of them. */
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

/** A Tarnbot answers at once; other agents may take a while to begin. */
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
