// Checks for app updates while the app runs.
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import { usePostFirstPaint } from '@/features/shell/stack/usePostFirstPaint'
import { t } from '@/i18n'
import { appBuildInfo } from '@/platform/appBuildInfo'
import * as updater from '@/platform/appUpdater'
import { notifications } from '@/platform/notificationsApi'
import { appKeyValueStore } from '@/platform/store'
import { systemClock } from '@/tarn/clock'
import { isAppActive, onAppActiveChange } from '@/ui/activity/appActive'
import { ErrorBoundary } from '@/ui/faults/ErrorBoundary'
import { lazyComponent } from '@/ui/lazyComponent'
import { AppUpdateManager } from './appUpdateManager'
import { AppUpdateContext, useAppUpdate } from './useAppUpdate'

/**
 * Creates one `AppUpdateManager`, connects it to the clock, store, updater, feed and notifications
 * of the platform, and hands it to the screens through a context. The manager runs while the
 * provider is mounted. The sheet and the tap handler are added after the first paint, inside an
 * error boundary that keeps their faults away from `children`. A notification sent here carries a
 * kind, by which the tap handler recognizes it and opens the sheet.
 */
const NOTIFICATION_CHANNEL = 'app-updates'
const NOTIFICATION_KIND = 'app-update'

const AppUpdateSheet = lazyComponent(async () => (await import('./AppUpdateSheet')).AppUpdateSheet)

function createAppUpdateManager(): AppUpdateManager {
  return new AppUpdateManager({
    clock: systemClock,
    store: appKeyValueStore,
    updater,
    // The code that verifies signatures is loaded with the first check.
    async check() {
      const { checkMobileUpdateFeed } = await import('./feed/feedClient')
      return checkMobileUpdateFeed({
        platform: appBuildInfo.platform === 'ios' ? 'ios' : 'android',
        bustCache: true,
      })
    },
    app: { isActive: isAppActive, onActiveChange: onAppActiveChange },
    notifications: {
      async areAllowed() {
        if (!notifications.available) return false
        // The channel is set up before a notification can name it in its trigger.
        await notifications.setDefaultChannelAsync(NOTIFICATION_CHANNEL, t('App updates'))
        return (await notifications.getPermissionsAsync()).status === 'granted'
      },
      showNotification: version =>
        notifications.scheduleNotificationAsync({
          content: {
            title: t('Tarn v{version} is available', { version }),
            body: t('Tap to review release notes and update.'),
            data: { kind: NOTIFICATION_KIND, version },
          },
          trigger: { channelId: NOTIFICATION_CHANNEL },
        }),
    },
  })
}

export function AppUpdateProvider({ children }: { children: ReactNode }) {
  // Passes the function itself, so that React calls it for the first render only and the manager
  // stays the same.
  const [updateManager] = useState(createAppUpdateManager)
  // What `start` returns is used as the effect's cleanup.
  useEffect(() => updateManager.start(), [updateManager])
  const painted = usePostFirstPaint()
  return (
    <AppUpdateContext value={updateManager}>
      {children}
      {painted && (
        <ErrorBoundary>
          <AppUpdateSheet />
          {notifications.available && <NotificationTapHandler />}
        </ErrorBoundary>
      )}
    </AppUpdateContext>
  )
}

/** Opens the update sheet when the user taps the notification. */
function NotificationTapHandler() {
  const { openSheet } = useAppUpdate()
  const response = notifications.useLastNotificationResponse()
  // Keeps a new `openSheet` from running the effect again; only a new response does.
  const open = useEffectEvent(openSheet)
  useEffect(() => {
    // Taps on other notifications arrive here too and are left alone.
    if (response?.notification.request.content.data?.kind !== NOTIFICATION_KIND) return
    // Cleared so that the same tap doesn't open the sheet again after a remount.
    notifications.clearLastNotificationResponseAsync().catch(() => {})
    open()
  }, [response])
  return null
}
