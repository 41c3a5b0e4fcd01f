// What the phone says of chats, Tarnbots and rooms while another app is in front.
import { notifications } from '@/platform/notifications'

/** One for all of them, which the user can silence in the phone's settings. */
export const NEWS_CHANNEL = 'sessions'

interface News {
  title: string
  subtitle?: string
  body: string
  /** Where a tap leads. */
  data: Record<string, string>
}

export function tell(content: News): void {
  notifications.scheduleNotificationAsync({ content, trigger: { channelId: NEWS_CHANNEL } }).catch(() => {})
}
