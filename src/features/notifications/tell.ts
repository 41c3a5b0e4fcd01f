// What the phone says of chats, Tarnbots and rooms while another app is in front.
import { shortName } from '@/i18n/names'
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

export function tell(news: News): void {
  const content = { ...news, title: shortName(news.title) }
  notifications.scheduleNotificationAsync({ content, trigger: { channelId: NEWS_CHANNEL } }).catch(() => {})
}
