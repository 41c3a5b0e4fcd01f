// When somebody last spoke, in as few letters as tell it.
import { formatLocale } from '@/i18n/language'
import { relativeTime } from '@/ui/time/timeLabels'

const RECENT_WINDOW_MS = 7 * 24 * 60 * 60 * 1000

/** Empty for a conversation in which nobody has. */
export function formatLastMessageTime(at: number, now: number): string {
  if (!Number.isFinite(at) || at === 0) return ''
  if (now - at < RECENT_WINDOW_MS) return relativeTime(at, now)
  return new Date(at).toLocaleDateString(formatLocale(), { month: 'numeric', day: 'numeric' })
}
