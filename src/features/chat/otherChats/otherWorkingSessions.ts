// Lists the chats that are working or waiting for the user, except the one on screen. Waiting chats come first.

import { isChatMuted } from '@/features/projects/preferencesByProject'
import { chatActivity } from '@/tarn/adapter/activityStatus'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'

export function otherWorkingSessions(
  sessions: readonly SessionSummary[],
  currentId?: string,
  mutedProjects?: ReadonlySet<string>,
): SessionSummary[] {
  return sessions
    .filter(
      chat =>
        chatActivity(chat) !== 'idle' &&
        chat.id !== currentId &&
        !(mutedProjects && isChatMuted(mutedProjects, chat)),
    )
    .sort((a, b) => Number(isWaitingForUser(b)) - Number(isWaitingForUser(a)) || b.updatedAt - a.updatedAt)
}

export const isWaitingForUser = (chat: SessionSummary): boolean => chatActivity(chat) === 'waiting'
