// The strip under a chat's header. It shows a problem with the connection or the chat. If there is none, it shows other
// chats that are working or waiting for the user.
import { usePathname } from 'expo-router'
import { useConnectionBelow } from '@/features/connection/ConnectionBanner'
import { useProjectNotificationPrefs } from '@/features/projects/preferencesByProject'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import type { ScreenChrome } from '@/features/shell/frame/screenChrome'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { otherWorkingSessions, WorkingSessionsPill } from '../otherChats/WorkingSessionsPill'

const PILL_HEIGHT = 34

export function useHeaderStrip(
  focused: boolean,
  sessionId?: string,
  error?: string | null,
  /** The chats to show. Default: all chats that are working or waiting for the user, except those in muted projects. */
  chats?: readonly SessionSummary[],
): Pick<ScreenChrome, 'below' | 'belowHeight' | 'belowPasses'> {
  const { sessions, projects, stop, reloadConversation } = useWorkspace()
  const connection = useConnectionBelow(error, () => sessionId && reloadConversation(sessionId))
  const path = usePathname()
  const { mutedIds } = useProjectNotificationPrefs()
  const otherChats = chats ?? otherWorkingSessions(sessions, sessionId, mutedIds)
  if (!focused || otherChats.length === 0) return connection
  // `belowPasses` marks a message that disappears soon. Give it the height of the pill that it replaces, so that the
  // chat doesn't move.
  if (connection.belowPasses) return { below: connection.below, belowHeight: PILL_HEIGHT }
  if (connection.below) return connection
  return {
    below: (
      <WorkingSessionsPill
        variant="header"
        sessions={otherChats}
        projects={projects}
        currentSessionId={sessionId}
        currentPathname={path}
        onStop={stop}
      />
    ),
    belowHeight: PILL_HEIGHT,
  }
}
