// The chats beside the one on screen in which something goes on: first those that wait for the user.
import type { SessionSummary } from '@/tarn/adapter/records'

export function otherWorkingSessions(
  sessions: readonly SessionSummary[],
  currentId?: string,
  mutedProjects?: ReadonlySet<string>,
): SessionSummary[] {
  return sessions
    .filter(
      ({ id, projectId, busy, waiting }) =>
        (busy || waiting) && id !== currentId && !mutedProjects?.has(projectId),
    )
    .sort((a, b) => Number(Boolean(b.waiting)) - Number(Boolean(a.waiting)) || b.updatedAt - a.updatedAt)
}
