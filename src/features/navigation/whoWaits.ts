// The marks on the way to whoever waits for the user: on the tabs, in their menu, and on the button of the drawer.
import { useProjectNotificationPrefs } from '@/features/projects/projectPreferences'
import { useAnyRoomNeedsYou } from '@/features/roster/roster'
import { useAnyUnreadTarnbot } from '@/features/roster/unread'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import type { TabId } from '@/features/shell/places/places'
import { chatStanding, tarnbotStanding } from '@/tarn/adapter/standing'

/** Whether something behind that tab needs the user. */
export type NeedsYou = (tab: TabId) => boolean

export function useNeedsYou(): NeedsYou {
  const { mutedIds: muted } = useProjectNotificationPrefs()
  const chats = useInWorkspace(({ sessions, projects }) => {
    const waiting = sessions.filter(chat => chatStanding(chat) === 'waiting' && !muted.has(chat.projectId))
    if (waiting.length === 0) return 'none'
    const hasProject = waiting.some(({ projectId }) => projects.some(({ id }) => id === projectId))
    return hasProject ? 'in projects' : 'alone'
  })
  const hubs = useInWorkspace(({ hubWishes }) => hubWishes.some(({ hubId }) => !muted.has(hubId)))
  const tarnbots = useTarnbotsNeedYou()
  return tab => {
    if (tab === 'home') return chats !== 'none'
    if (tab === 'computer') return chats === 'in projects'
    return (tab === 'hubs' && hubs) || (tab === 'tarnbots' && tarnbots)
  }
}

/** They may also have said something that the user has not seen. */
function useTarnbotsNeedYou(): boolean {
  const waits = useInWorkspace(({ tarnbots }) => tarnbots.some(bot => tarnbotStanding(bot) === 'waiting'))
  const unread = useAnyUnreadTarnbot()
  return useAnyRoomNeedsYou() || waits || unread
}

/** Whether the drawer has a row that waits: coordinated projects have none there. */
export function useAnyoneNeedsYou(): boolean {
  const needsYou = useNeedsYou()
  return needsYou('home') || needsYou('tarnbots')
}
