// The message that was just sent, shown until the computer's own turn with it arrives.
import { t } from '@/i18n'
import type { Turn, TurnItem } from '@/tarn/conversation/types'
import { isTarnbotConversation } from './useWorkspace'

export interface PendingEntry {
  readonly turn: Turn
  /** How often the user had spoken before: one more, and the message has arrived. */
  readonly userCount: number
}

export function pendingEntry(
  conversationId: string,
  { text, files, at, userCount }: { text: string; files: number; at: number; userCount: number },
  withHeader = isTarnbotConversation(conversationId),
): PendingEntry {
  const id = `pending:${at}`
  const items: TurnItem[] = [{ type: 'user', id, text, at, ...(files > 0 && { attachments: files }) }]
  if (withHeader) items.push(thinking(id, at))
  return { turn: { id, items, copyText: '' }, userCount }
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
  for (const { items } of turns ?? []) for (const item of items) if (item.type === 'user') count++
  return count
}
