// Which places have something that waits for the user.
import { useProjectNotificationPrefs } from '@/features/projects/projectPreferences'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import type { PlaceId } from '@/features/shell/places/places'
import { useAnyUnreadTarnbot } from '@/features/tarnbots/unread'

/**
 * Boils the workspace down to two flags and returns a function that looks up the right one for a
 * place: one flag for the tarnbots, one shared by the computer and the hubs, and false for other
 * places.
 */
export type NeedsYou = (place: PlaceId) => boolean

export function useNeedsYou(): NeedsYou {
  const tarnbots = useTarnbotsNeedYou()
  const sessions = useSessionsNeedYou()
  return place => (place === 'tarnbots' && tarnbots) || (/^(computer|hubs)$/.test(place) && sessions)
}

export function useTarnbotsNeedYou(): boolean {
  const unread = useAnyUnreadTarnbot()
  // `unread` is read beforehand and stands last, so `||` can't skip a hook.
  return useInWorkspace(({ tarnbots }) => tarnbots.some(({ status }) => status === 'needs-you')) || unread
}

function useSessionsNeedYou(): boolean {
  const { mutedIds: muted } = useProjectNotificationPrefs()
  // Chats of muted or unlisted projects don't count, even while they wait.
  return useInWorkspace(({ sessions, projects }) =>
    sessions.some(
      ({ waiting, projectId }) =>
        waiting && !muted.has(projectId) && projects.some(({ id }) => id === projectId),
    ),
  )
}
