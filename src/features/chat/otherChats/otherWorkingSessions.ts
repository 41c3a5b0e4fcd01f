// The chats beside the one on screen in which something goes on: first those that wait for the user.
import type { SessionSummary } from '@/tarn/adapter/records'
import { chatStanding } from '@/tarn/adapter/standing'

export function otherWorkingSessions(
  sessions: readonly SessionSummary[],
  currentId?: string,
  mutedProjects?: ReadonlySet<string>,
): SessionSummary[] {
  return sessions
    .filter(
      chat => chatStanding(chat) !== 'idle' && chat.id !== currentId && !mutedProjects?.has(chat.projectId),
    )
    .sort((a, b) => Number(isWaiting(b)) - Number(isWaiting(a)) || b.updatedAt - a.updatedAt)
}

export const isWaiting = (chat: SessionSummary): boolean => chatStanding(chat) === 'waiting'
