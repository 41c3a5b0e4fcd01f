import { useEffect, useEffectEvent } from 'react'
import { notifications } from '@/platform/notificationsApi'

/**
 * Calls `onTap` with the data of a notification about a chat when the user taps it. Also if this happened before the
 * component was mounted, until `clearLastNotificationResponseAsync` is called.
 */
export function useTappedNotification(onTap: (data: Record<string, unknown>) => void): void {
  const response = notifications.useLastNotificationResponse()
  const onTapEvent = useEffectEvent(onTap)
  useEffect(() => {
    if (!response || response.actionIdentifier !== notifications.defaultActionIdentifier) return
    const data = response.notification.request.content.data ?? {}
    // A notification with a `kind` is about a new app version. It opens its own sheet, so ignore it here.
    if (data.kind === undefined) onTapEvent(data)
  }, [response])
}
