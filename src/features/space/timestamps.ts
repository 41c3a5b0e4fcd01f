// When something of a page happened: its day and its minute.
import { createDateFormatter } from '@/i18n/formats'

const format = createDateFormatter({ month: 'numeric', day: 'numeric', hour: '2-digit', minute: '2-digit' })

/** Empty for what is no time. */
export function formatAbsoluteTimestamp(time: string): string {
  const at = Date.parse(time)
  return Number.isNaN(at) ? '' : format(at)
}
