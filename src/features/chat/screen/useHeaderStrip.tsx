// The strip under a chat's header: what is wrong with the link or the chat, else other chats in which something
// goes on.
import { usePathname } from 'expo-router'
import { useConnectionBelow } from '@/features/connection/ConnectionBanner'
import { useProjectNotificationPrefs } from '@/features/projects/projectPreferences'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import type { ScreenChrome } from '@/features/shell/frame/screenChrome'
import type { SessionSummary } from '@/tarn/adapter/records'
import { otherWorkingSessions, WorkingSessionsPill } from '../otherChats/WorkingSessionsPill'

const PILL_HEIGHT = 34

export function useHeaderStrip(
  focused: boolean,
  sessionId?: string,
  error?: string | null,
  /** Those that concern this one. Default: all of the workspace, but for muted projects. */
  chats?: readonly SessionSummary[],
): Pick<ScreenChrome, 'below' | 'belowHeight' | 'belowPasses'> {
  const { sessions, projects, stop, reloadConversation } = useWorkspace()
  const connection = useConnectionBelow(error, () => sessionId && reloadConversation(sessionId))
  const path = usePathname()
  const { mutedIds } = useProjectNotificationPrefs()
  const others = chats ?? otherWorkingSessions(sessions, sessionId, mutedIds)
  if (!focused || others.length === 0) return connection
  // For a moment in place of the others, as high as they are: the chat stays where it is.
  if (connection.belowPasses) return { below: connection.below, belowHeight: PILL_HEIGHT }
  if (connection.below) return connection
  return {
    below: (
      <WorkingSessionsPill
        variant="header"
        sessions={others}
        projects={projects}
        currentSessionId={sessionId}
        currentPathname={path}
        onStop={stop}
      />
    ),
    belowHeight: PILL_HEIGHT,
  }
}
