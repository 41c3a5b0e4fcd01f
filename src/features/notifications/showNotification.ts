// What the phone says of chats, Tarnbots and rooms while another app is in front.
import { shortenName } from '@/i18n/names'
import { notifications } from '@/platform/notifications'

/** One for all of them, which the user can silence in the phone's settings. */
export const NOTIFICATION_CHANNEL_ID = 'sessions'

interface NotificationContent {
  title: string
  subtitle?: string
  body: string
  /** Where a tap leads. */
  data: Record<string, string>
}

export function showNotification(notification: NotificationContent): void {
  const content = { ...notification, title: shortenName(notification.title) }
  notifications
    .scheduleNotificationAsync({ content, trigger: { channelId: NOTIFICATION_CHANNEL_ID } })
    .catch(() => {})
}
