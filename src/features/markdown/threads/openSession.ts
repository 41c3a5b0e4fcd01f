// Opens a chat that is known only by its id, as links and cards of agents name it.
import { router } from 'expo-router'
import { NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { chatHref } from '@/features/shell/navigate'

export function openSessionById(sessionId: string, projectId?: string): void {
  try {
    router.push(chatHref(projectId || NO_PROJECT_ID, sessionId))
  } catch {
    // Before the first screen stands there is nowhere to go.
  }
}
