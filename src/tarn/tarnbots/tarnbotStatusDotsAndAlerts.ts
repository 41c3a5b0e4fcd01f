// Determines the status dot on a Tarnbot's avatar in lists, and when to notify the user about a Tarnbot.
import type { Tarnbot } from '../adapter/workspaceCatalog'

export type StatusDotKind = 'waiting' | 'error' | 'working' | 'completed_unread' | 'unread' | 'none'

interface DotInput {
  status?: string
  error?: boolean
  unread?: boolean
  completedUnread?: boolean
}

/**
 * Returns the most important status. A Tarnbot that needs the user comes first, then errors, work in progress, and
 * unread messages.
 */
export function resolveTarnbotDotStatus({ status, error, unread, completedUnread }: DotInput): StatusDotKind {
  if (status === 'needs-you' || status === 'waiting') return 'waiting'
  if (error || status === 'error') return 'error'
  if (status === 'working') return 'working'
  if (completedUnread || (status === 'done' && unread)) return 'completed_unread'
  return unread || status === 'unread' ? 'unread' : 'none'
}

/** False if the Tarnbot has failed or was stopped before it could reply. A reply may consist of pictures only. */
export const hasReplied = ({ isLastMessageOwn, finished }: Tarnbot): boolean =>
  !isLastMessageOwn || !!finished

export interface TarnbotAlertRow {
  tarnbot: Tarnbot
  kind: 'needs-you' | 'replied'
}

/**
 * Finds the Tarnbots about which the user must be notified, by comparing them with their earlier statuses. New Tarnbots
 * cause no notification.
 */
export function tarnbotAlerts(
  earlier: ReadonlyMap<string, Pick<Tarnbot, 'status'>>,
  tarnbots: readonly Tarnbot[],
  mutedIds: readonly string[],
): TarnbotAlertRow[] {
  return tarnbots.flatMap((tarnbot): TarnbotAlertRow[] => {
    const previousStatus = earlier.get(tarnbot.id)?.status
    if (!previousStatus || mutedIds.includes(tarnbot.id)) return []
    if (tarnbot.status === 'needs-you')
      return previousStatus === 'needs-you' ? [] : [{ tarnbot, kind: 'needs-you' }]
    // Without `asOf`, the last message hasn't been loaded yet. With `asOf`, an empty text means that the Tarnbot said
    // nothing.
    const mayHaveReplied = tarnbot.lastMessage !== '' || !tarnbot.asOf
    return previousStatus === 'working' && tarnbot.status === 'idle' && mayHaveReplied
      ? [{ tarnbot, kind: 'replied' }]
      : []
  })
}
