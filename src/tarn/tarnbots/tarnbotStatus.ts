// What a Tarnbot's state means to somebody who looks at lists: the dot on its face, and whether to be told.
import type { Tarnbot } from '../adapter/records'

export type TarnbotDotStatus = 'waiting' | 'error' | 'working' | 'completed_unread' | 'unread' | 'none'

interface DotInput {
  status?: string
  error?: boolean
  unread?: boolean
  completedUnread?: boolean
}

/** What needs somebody comes before what went wrong, and that before what is only news. */
export function resolveTarnbotDotStatus({
  status,
  error,
  unread,
  completedUnread,
}: DotInput): TarnbotDotStatus {
  if (status === 'needs-you' || status === 'waiting') return 'waiting'
  if (error || status === 'error') return 'error'
  if (status === 'working') return 'working'
  if (completedUnread || (status === 'done' && unread)) return 'completed_unread'
  return unread || status === 'unread' ? 'unread' : 'none'
}

export interface TarnbotAlertRow {
  tarnbot: Tarnbot
  kind: 'needs-you' | 'replied'
}

/** What changed since the earlier look. One that was not there then raises nothing. */
export function tarnbotAlerts(
  earlier: ReadonlyMap<string, Pick<Tarnbot, 'status'>>,
  tarnbots: readonly Tarnbot[],
  mutedIds: readonly string[],
): TarnbotAlertRow[] {
  return tarnbots.flatMap((tarnbot): TarnbotAlertRow[] => {
    const before = earlier.get(tarnbot.id)?.status
    if (!before || mutedIds.includes(tarnbot.id)) return []
    if (tarnbot.status === 'needs-you') return before === 'needs-you' ? [] : [{ tarnbot, kind: 'needs-you' }]
    // What it said may be long in coming; that it said nothing is known by its moment.
    const hasSpoken = tarnbot.lastMessage !== '' || !tarnbot.asOf
    return before === 'working' && tarnbot.status === 'idle' && hasSpoken
      ? [{ tarnbot, kind: 'replied' }]
      : []
  })
}
