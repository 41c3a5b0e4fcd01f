// Tells, while the app is not in front, that a chat waits for the user or has finished.
import { useEffect, useEffectEvent, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import {
  getProjectNotificationMode,
  shouldNotifyForProjectMode,
} from '@/features/projects/projectPreferences'
import { ledAway } from '@/features/shell/ledAway'
import { chatHref, openFromHome } from '@/features/shell/navigate'
import { t } from '@/i18n'
import { notifications, type PermissionAnswer } from '@/platform/notifications'
import type { Catalog } from '@/tarn/adapter/records'
import { selectedWorkspace } from '@/tarn/pairing/selection'
import { wishWords } from '@/tarn/words/wishes'
import { isAppActive, useAppActive } from '@/ui/activity/appActive'
import { leaveQuestions } from '@/ui/dialogs/dialogQueue'
import { leavePrompt } from '@/ui/dialogs/promptState'
import { mayDiscard } from '@/ui/forms/mayDiscard'
import { isNotificationEnabled, NOTIFICATION_CATEGORIES, useNotificationPreferences } from './preferences'
import { type SessionNews, SessionWatch } from './sessionNews'
import { NEWS_CHANNEL, tell } from './tell'

export function SessionNotifications() {
  return notifications.available ? <SessionAlerts /> : null
}

export function SessionAlerts() {
  usePresentation()
  useChannelAndPermission()
  useSessionWatch()
  useTaps()
  return null
}

export function useNotificationsAvailable(): boolean {
  return notifications.available
}

/** True when the user has refused notifications for good. */
export function useNotificationsBlocked(): boolean {
  const active = useAppActive()
  const [answer, setAnswer] = useState<PermissionAnswer | null>(null)
  useEffect(() => {
    if (!active) return
    let left = false
    notifications
      .getPermissionsAsync()
      .then(next => {
        if (!left) setAnswer(next)
      })
      .catch(() => {})
    return () => {
      left = true
    }
  }, [active])
  return answer?.status === 'denied' && !answer.canAskAgain
}

function usePresentation(): void {
  useEffect(() => {
    notifications.setNotificationHandler({
      handleNotification: async () => {
        const elsewhere = !isAppActive()
        return {
          shouldShowBanner: elsewhere,
          shouldPlaySound: elsewhere,
          shouldShowList: true,
          shouldSetBadge: false,
        }
      },
    })
  }, [])
}

function useChannelAndPermission(): void {
  const { pairing } = useConnection()
  const { enabled } = useNotificationPreferences()
  const wanted = NOTIFICATION_CATEGORIES.some(({ id }) => enabled(id))
  useEffect(() => {
    if (!wanted || !pairing) return
    const prepare = async () => {
      await notifications.setDefaultChannelAsync(NEWS_CHANNEL, t('Session alerts'))
      const { status, canAskAgain } = await notifications.getPermissionsAsync()
      if (status !== 'granted' && canAskAgain) await notifications.requestPermissionsAsync()
    }
    prepare().catch(error => {
      // biome-ignore lint/suspicious/noConsole: the only trace of a phone that refuses to notify
      console.warn(t('Could not enable session notifications'), error)
    })
  }, [wanted, pairing])
}

function useSessionWatch(): void {
  const { catalog, selection, catalogIsCurrent } = useConnection()
  const [watch] = useState(() => new SessionWatch())
  useEffect(() => {
    const news = watch.look({ catalog: selectedWorkspace(catalog, selection), catalogIsCurrent })
    // Seen in the app is told: it does not come up again later.
    if (isAppActive()) return
    for (const one of news) if (isWanted(one)) notify(one, catalog)
  }, [watch, catalog, selection, catalogIsCurrent])
}

function isWanted({ projectId, category }: SessionNews): boolean {
  const mode = getProjectNotificationMode(projectId)
  const event = category === 'agentInput' ? 'waiting' : 'finished'
  return isNotificationEnabled(category) && shouldNotifyForProjectMode(mode, event)
}

function notify({ title, projectId, waiting, category, opens }: SessionNews, catalog: Catalog): void {
  const project = catalog.projects.find(({ id }) => id === projectId)
  tell({
    title: title || t('Session'),
    ...(project && !project.container && { subtitle: project.name }),
    body: category === 'agentFinished' ? t('Finished') : wishWords(waiting),
    data: opens,
  })
}

function useTaps(): void {
  const response = notifications.useLastNotificationResponse()
  const route = useEffectEvent(async (data: Record<string, unknown>) => {
    const { projectId, sessionId, hubId, threadId, tarnbotId, roomId, kind } = data
    // That of a new version, which opens a sheet of its own.
    if (kind !== undefined) return
    notifications.clearLastNotificationResponseAsync().catch(() => {})
    leaveQuestions()
    leavePrompt()
    if (!(await mayDiscard())) return
    ledAway.notify()
    if (typeof projectId === 'string' && typeof sessionId === 'string') {
      openFromHome(chatHref(projectId, sessionId))
    } else if (typeof hubId === 'string') {
      const params = typeof threadId === 'string' ? { hubId, threadId } : { hubId }
      openFromHome({ pathname: '/hub-chat/[hubId]', params })
    } else if (typeof tarnbotId === 'string') {
      openFromHome({ pathname: '/tarnbot/[tarnbotId]', params: { tarnbotId } })
    } else if (typeof roomId === 'string') {
      openFromHome({ pathname: '/tarnbot-room/[roomId]', params: { roomId } })
    }
  })
  useEffect(() => {
    if (!response || response.actionIdentifier !== notifications.defaultActionIdentifier) return
    void route(response.notification.request.content.data ?? {})
  }, [response])
}
