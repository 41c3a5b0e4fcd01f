// Shows a notification about a chat, a Tarnbot or a room.
import { shortenName } from '@/i18n/names'
import { notifications } from '@/platform/notificationsApi'

/** Notification channel for chats, Tarnbots and rooms. The user can silence it in the phone's settings. */
export const NOTIFICATION_CHANNEL_ID = 'sessions'

interface NotificationContent {
  title: string
  subtitle?: string
  body: string
  /** Identifies the page that a tap opens. */
  data: Record<string, string>
}

export function showNotification(notification: NotificationContent): void {
  const content = { ...notification, title: shortenName(notification.title) }
  notifications
    .scheduleNotificationAsync({ content, trigger: { channelId: NOTIFICATION_CHANNEL_ID } })
    .catch(() => {})
}
