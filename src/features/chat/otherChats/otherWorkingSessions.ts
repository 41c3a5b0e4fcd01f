// The chats beside the one on screen in which something goes on: first those that wait for the user.

import { chatActivity } from '@/tarn/adapter/activityStatus'
import type { SessionSummary } from '@/tarn/adapter/records'

export function otherWorkingSessions(
  sessions: readonly SessionSummary[],
  currentId?: string,
  mutedProjects?: ReadonlySet<string>,
): SessionSummary[] {
  return sessions
    .filter(
      chat => chatActivity(chat) !== 'idle' && chat.id !== currentId && !mutedProjects?.has(chat.projectId),
    )
    .sort((a, b) => Number(isWaitingForUser(b)) - Number(isWaitingForUser(a)) || b.updatedAt - a.updatedAt)
}

export const isWaitingForUser = (chat: SessionSummary): boolean => chatActivity(chat) === 'waiting'
