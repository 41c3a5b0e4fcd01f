// Formats the age of an item in Space: relative to now within the last week ("2d"), otherwise as month and day.
import { relativeTime } from '@/ui/time/timeLabels'

const WEEK_MS = 7 * 86_400_000

export function formatRelativeDate(updatedAt: string, now: number): string {
  const at = Date.parse(updatedAt)
  if (Number.isNaN(at)) return relativeTime(now, now)
  if (now - at < WEEK_MS) return relativeTime(at, now)
  const day = new Date(at)
  return `${day.getMonth() + 1}/${day.getDate()}`
}
