// Looks for updates as long as the app runs.
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import { usePostFirstPaint } from '@/features/shell/stack/usePostFirstPaint'
import { t } from '@/i18n'
import { appInfo } from '@/platform/appInfo'
import * as updater from '@/platform/appUpdater'
import { notifications } from '@/platform/notifications'
import { store } from '@/platform/store'
import { systemClock } from '@/tarn/clock'
import { isAppActive, onAppActiveChange } from '@/ui/activity/appActive'
import { Boundary } from '@/ui/faults/Boundary'
import { onFirstUse } from '@/ui/onFirstUse'
import { AppUpdates } from './appUpdates'
import { AppUpdateContext, useAppUpdate } from './useAppUpdate'

const CHANNEL = 'app-updates'
const UPDATE_NEWS = 'app-update'

const AppUpdateSheet = onFirstUse(async () => (await import('./AppUpdateSheet')).AppUpdateSheet)

function makeUpdates(): AppUpdates {
  return new AppUpdates({
    clock: systemClock,
    store,
    updater,
    // The feed's proofs are read when it is first asked.
    async check() {
      const { checkMobileUpdateFeed } = await import('./feed/feedClient')
      return checkMobileUpdateFeed({
        platform: appInfo.platform === 'ios' ? 'ios' : 'android',
        bustCache: true,
      })
    },
    app: { isActive: isAppActive, onActiveChange: onAppActiveChange },
    notifications: {
      async areAllowed() {
        if (!notifications.available) return false
        await notifications.setDefaultChannelAsync(CHANNEL, t('App updates'))
        return (await notifications.getPermissionsAsync()).status === 'granted'
      },
      tell: version =>
        notifications.scheduleNotificationAsync({
          content: {
            title: t('Tarn v{version} is available', { version }),
            body: t('Tap to review release notes and update.'),
            data: { kind: UPDATE_NEWS, version },
          },
          trigger: { channelId: CHANNEL },
        }),
    },
  })
}

export function AppUpdateProvider({ children }: { children: ReactNode }) {
  const [updates] = useState(makeUpdates)
  useEffect(() => updates.start(), [updates])
  const painted = usePostFirstPaint()
  return (
    <AppUpdateContext value={updates}>
      {children}
      {painted && (
        <Boundary>
          <AppUpdateSheet />
          {notifications.available && <OpenedNews />}
        </Boundary>
      )}
    </AppUpdateContext>
  )
}

/** A tap on the notification opens the sheet. */
function OpenedNews() {
  const { openSheet } = useAppUpdate()
  const response = notifications.useLastNotificationResponse()
  const open = useEffectEvent(openSheet)
  useEffect(() => {
    if (response?.notification.request.content.data?.kind !== UPDATE_NEWS) return
    notifications.clearLastNotificationResponseAsync().catch(() => {})
    open()
  }, [response])
  return null
}
