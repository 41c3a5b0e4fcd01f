// Checks whether something needs the user, for the dots on the tabs, in the tab bar's menu, and on the button that
// opens the drawer.
import { isChatMuted, useProjectNotificationPrefs } from '@/features/projects/preferencesByProject'
import { useAnyRoomNeedsAttention } from '@/features/roster/roster'
import { useAnyUnreadTarnbot } from '@/features/roster/unreadTarnbots'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import type { TabId } from '@/features/shell/places/navigationDestinations'
import { chatActivity, tarnbotActivityStatus } from '@/tarn/adapter/activityStatus'

/** Whether something in this tab needs the user. */
export type TabNeedsAttention = (tab: TabId) => boolean

export function useTabNeedsAttention(): TabNeedsAttention {
  const { mutedIds: muted } = useProjectNotificationPrefs()
  const waitingChats = useWorkspaceSelector(({ sessions, projects }) => {
    const waiting = sessions.filter(chat => chatActivity(chat) === 'waiting' && !isChatMuted(muted, chat))
    if (waiting.length === 0) return 'none'
    const hasProject = waiting.some(({ projectId }) => projects.some(({ id }) => id === projectId))
    return hasProject ? 'in projects' : 'alone'
  })
  const hasWaitingHub = useWorkspaceSelector(({ waitingHubChats }) =>
    waitingHubChats.some(({ hubId }) => !muted.has(hubId)),
  )
  const hasTarnbotNeedingYou = useTarnbotsNeedYou()
  return tab => {
    if (tab === 'home') return waitingChats !== 'none'
    if (tab === 'computer') return waitingChats === 'in projects'
    return (tab === 'hubs' && hasWaitingHub) || (tab === 'tarnbots' && hasTarnbotNeedingYou)
  }
}

/**
 * Whether a Tarnbot or a room is waiting for the user or has unread messages. Ignores unread messages in conversations
 * that the user has hidden.
 */
function useTarnbotsNeedYou(): boolean {
  const isTarnbotWaiting = useWorkspaceSelector(({ tarnbots }) =>
    tarnbots.some(bot => tarnbotActivityStatus(bot) === 'waiting'),
  )
  const hasUnreadTarnbot = useAnyUnreadTarnbot()
  return useAnyRoomNeedsAttention() || isTarnbotWaiting || hasUnreadTarnbot
}

/**
 * Whether something in the drawer needs the user. Ignores hubs, because the drawer doesn't list them. Also ignores chats
 * of muted projects and unread messages in hidden conversations, although their rows in the drawer have a dot.
 */
export function useDrawerNeedsAttention(): boolean {
  const needsYou = useTabNeedsAttention()
  return needsYou('home') || needsYou('tarnbots')
}
