// Opens a chat that is known only by its id, as links and cards of agents name it.
import { router } from 'expo-router'
import { NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { chatHref } from '@/features/shell/navigate'

/** The chat of a hub's worker is that hub's. */
export function openSessionById(sessionId: string, projectId?: string, hubId?: string | null): void {
  try {
    if (hubId) router.push({ pathname: '/hub-chat/[hubId]', params: { hubId, threadId: sessionId } })
    else router.push(chatHref(projectId || NO_PROJECT_ID, sessionId))
  } catch {
    // Before the first screen stands there is nowhere to go.
  }
}
