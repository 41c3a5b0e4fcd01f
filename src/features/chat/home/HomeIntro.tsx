// The page of a chat before its first message: a greeting, the project of the new chat, and cards for everything else
// that waits for the user.
import { useUnreadTaskRunCount } from '@/features/automations/unreadRuns'
import { useTarnbotRoster } from '@/features/roster/roster'
import { useTarnbotPrefs } from '@/features/roster/tarnbotPrefs'
import { useUnreadTarnbots } from '@/features/roster/unreadTarnbots'
import { recentConversations } from '@/features/sessions/recentConversations'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { haptics } from '@/ui/haptics'
import { HomeMiddle } from './HomeMiddle'
import { type NeedsYouCard, needsYou } from './needsYouCards'
import type { FolderForNewChat } from './workspaceCues'

interface HomeIntroProps extends FolderForNewChat {
  onPickProject: () => void
}

/**
 * Takes out `onPickProject` to add haptic feedback to it. All other props describe the folder of
 * the new chat and are passed on unchanged.
 */
export function HomeIntro({ onPickProject, ...folderForNewChat }: HomeIntroProps) {
  const { projects } = useWorkspace()
  return (
    <HomeMiddle
      {...folderForNewChat}
      needsYouCards={useNeedsYouCards()}
      projectColorOf={projectId => projects.find(({ id }) => id === projectId)?.color ?? ''}
      hasProjects={projects.length > 0}
      onPickProject={() => {
        haptics.selection()
        onPickProject()
      }}
    />
  )
}

/**
 * Calls hooks, so it must run on every render of `HomeIntro`. Don't move the call behind a
 * condition.
 */
function useNeedsYouCards(): NeedsYouCard[] {
  const { projects, routeProjects, tarnbots, sessions, waitingHubChats } = useWorkspace()
  const unreadTarnbots = useUnreadTarnbots(tarnbots)
  const { rooms, unreadRooms } = useTarnbotRoster()
  const [{ hiddenKeys }] = useTarnbotPrefs()
  const newRuns = useUnreadTaskRunCount()
  const containers = routeProjects.filter(({ container }) => container)
  const rows = recentConversations({
    chats: sessions,
    projects: [...containers, ...projects],
    tarnbots,
    rooms,
  })
  // These keys must have the same form as the row keys, because `needsYou` looks up each `row.key`
  // in this set. A Tarnbot with the id 'a' becomes 'tarnbot:a'. Chats need no keys here, as
  // `needsYou` gives them a card only while they wait.
  const unread = new Set([
    ...[...unreadTarnbots].map(id => `tarnbot:${id}`),
    ...[...unreadRooms].map(id => `room:${id}`),
  ])
  // `hiddenKeys` removes only cards for new messages. A hidden conversation that waits for the
  // user keeps its card.
  return needsYou({ rows, unread, hiddenKeys, waitingHubChats, newRuns })
}
