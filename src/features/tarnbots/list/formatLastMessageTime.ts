// Time of the last message in a conversation, as a short text: "5m" or "2d" within the last week, otherwise the date.
import { formatLocale } from '@/i18n/language'
import { relativeTime } from '@/ui/time/timeLabels'

const RECENT_WINDOW_MS = 7 * 24 * 60 * 60 * 1000

/** Returns an empty text if there are no messages yet. */
export function formatLastMessageTime(at: number, now: number): string {
  if (!Number.isFinite(at) || at === 0) return ''
  if (now - at < RECENT_WINDOW_MS) return relativeTime(at, now)
  return new Date(at).toLocaleDateString(formatLocale(), { month: 'numeric', day: 'numeric' })
}
