// Formats the date and time of a comment, draft or version.
import { createDateFormatter } from '@/i18n/formats'

const format = createDateFormatter({ month: 'numeric', day: 'numeric', hour: '2-digit', minute: '2-digit' })

/** Returns an empty string if `time` is invalid. */
export function formatAbsoluteTimestamp(time: string): string {
  const at = Date.parse(time)
  return Number.isNaN(at) ? '' : format(at)
}
