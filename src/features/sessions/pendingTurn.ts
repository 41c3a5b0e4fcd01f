// Messages that were just sent, each shown until the computer's own turn with it arrives.
import { t } from '@/i18n'
import { stampAfter } from '@/tarn/conversation/timeStamp'
import type { Turn, TurnItem } from '@/tarn/conversation/types'
import { attachmentFiles } from '@/tarn/files/attachments'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { lastMessageIdsIn } from '@/tarn/outgoing/deliveredMessages'
import { heldList } from '@/tarn/sameItems'
import { isTarnbotConversation } from './useWorkspace'

export interface PendingEntry {
  readonly turn: Turn
  /** The id that the message has on the computer too; absent when the computer gives it one. */
  readonly messageId?: string | undefined
  /** For one without an id: how often the user had spoken before. One more, and it has arrived. */
  readonly userCount: number
}

interface SentMessage extends Pick<PendingEntry, 'messageId' | 'userCount'> {
  text: string
  attachments: readonly Attachment[]
  at: number
  /** What was said before: its time decides whether this gets a day stamp. */
  before?: readonly Turn[] | null
  /** An earlier attempt may have arrived. */
  retry?: boolean | undefined
}

export function pendingEntry(
  conversationId: string,
  { text, attachments, at, messageId, userCount, before, retry }: SentMessage,
  withHeader = isTarnbotConversation(conversationId),
): PendingEntry {
  const id = `pending:${messageId ?? at}`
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
  if (withHeader) items.push(thinking(id, at))
  return { turn: { id, items, copyText: '', ...stampAfter(before ?? [], at) }, messageId, userCount }
}

/** The computer has it. */
export function delivered({ turn, ...entry }: PendingEntry): PendingEntry {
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
  const arrived = lastMessageIdsIn(turns, entries.length)
  // Counting builds every turn, which a long chat leaves unbuilt until it is drawn.
  const count = entries.every(({ messageId }) => messageId) ? 0 : countUserItems(turns)
  return heldList(
    entries,
    entries.filter(({ messageId, userCount }) => (messageId ? !arrived.has(messageId) : count <= userCount)),
  )
}

/** A Tarnbot answers at once; other agents may take a while to begin. */
function thinking(id: string, at: number): TurnItem {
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

export function countUserItems(turns: readonly Turn[] | null): number {
  let count = 0
  for (const { items } of turns ?? []) {
    for (const [place, item] of items.entries()) {
      const isFilesOnly = item.type === 'files' && item.own && items[place + 1]?.type !== 'user'
      if (item.type === 'user' || isFilesOnly) count++
    }
  }
  return count
}
