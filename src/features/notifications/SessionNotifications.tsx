// While the app is in the background, notifies the user when a chat is waiting for them or has stopped working.
import { useEffect, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import {
  getProjectNotificationMode,
  shouldNotifyForProjectMode,
} from '@/features/projects/preferencesByProject'
import { chatHref, returnToHomeAndOpen } from '@/features/shell/chatNavigation'
import { closeOverlaysRequestedListeners } from '@/features/shell/closeOverlaysRequestedListeners'
import { t } from '@/i18n'
import { type NotificationPermission, notifications } from '@/platform/notificationsApi'
import type { Catalog } from '@/tarn/adapter/workspaceCatalog'
import { selectedWorkspace } from '@/tarn/pairing/hiddenWorkspaceItems'
import { waitingForUserText } from '@/tarn/words/waitingForUserText'
import { isAppActive, useAppActive } from '@/ui/activity/appActive'
import { dismissQuestions } from '@/ui/dialogs/dialogQueue'
import { dismissTextPrompt } from '@/ui/dialogs/textPromptState'
import { confirmDiscard } from '@/ui/forms/confirmDiscard'
import {
  isNotificationCategoryEnabled,
  NOTIFICATION_CATEGORIES,
  useNotificationPreferences,
} from './preferences'
import { type NotifiableSessionEvent, SessionStatusChangeDetector } from './sessionStatusChangeDetector'
import { NOTIFICATION_CHANNEL_ID, showNotification } from './showNotification'
import { useTappedNotification } from './useTappedNotification'

export function SessionNotifications() {
  // The check sits in its own component, so the hooks of SessionAlerts run only where
  // notifications exist and are never called conditionally.
  return notifications.available ? <SessionAlerts /> : null
}

export function SessionAlerts() {
  useNotificationHandler()
  useChannelAndPermission()
  useNotifyAboutSessions()
  useOpenTappedNotification()
  return null
}

export function useNotificationsAvailable(): boolean {
  return notifications.available
}

/** Returns true if the user has permanently denied notifications. */
export function useNotificationsBlocked(): boolean {
  const active = useAppActive()
  const [permission, setPermission] = useState<NotificationPermission | null>(null)
  useEffect(() => {
    // Runs again whenever the app becomes active, because the user may have changed the permission
    // in the system settings meanwhile.
    if (!active) return
    let isUnmounted = false
    notifications
      .getPermissionsAsync()
      .then(next => {
        if (!isUnmounted) setPermission(next)
      })
      .catch(() => {})
    // Also runs when the app becomes inactive, so a late answer from an earlier check cannot
    // overwrite a newer one.
    return () => {
      isUnmounted = true
    }
  }, [active])
  // Until the first answer arrives, permission is null and the result is false.
  return permission?.status === 'denied' && !permission.canAskAgain
}

function useNotificationHandler(): void {
  useEffect(() => {
    notifications.setNotificationHandler({
      handleNotification: async () => {
        // Read when a notification arrives, not when the handler is installed. A notification that
        // arrives while the app is open goes to the list without a banner or sound.
        const isInBackground = !isAppActive()
        return {
          shouldShowBanner: isInBackground,
          shouldPlaySound: isInBackground,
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
  // Reduced to one boolean, so switching a single category does not run the effect again while
  // another one stays enabled.
  const hasEnabledCategory = NOTIFICATION_CATEGORIES.some(({ id }) => enabled(id))
  useEffect(() => {
    if (!hasEnabledCategory || !pairing) return
    const prepare = async () => {
      // The channel comes first because Android 13 and later show the permission prompt only once
      // an app has a channel.
      await notifications.setDefaultChannelAsync(NOTIFICATION_CHANNEL_ID, t('Session alerts'))
      const { status, canAskAgain } = await notifications.getPermissionsAsync()
      // If the system no longer allows asking, the request is skipped.
      if (status !== 'granted' && canAskAgain) await notifications.requestPermissionsAsync()
    }
    prepare().catch(error => {
      // biome-ignore lint/suspicious/noConsole: the only sign that notifications could not be enabled
      console.warn(t('Could not enable session notifications'), error)
    })
  }, [hasEnabledCategory, pairing])
}

function useNotifyAboutSessions(): void {
  const { catalog, selection, catalogIsCurrent } = useConnection()
  // The detector compares each catalog with what it saw before, so one instance has to survive all
  // renders.
  const [detector] = useState(() => new SessionStatusChangeDetector())
  useEffect(() => {
    // This must run before the check below, even while the app is open. Otherwise changes already
    // seen in the app would be reported on the first update in the background. Hidden projects are
    // removed beforehand, so their chats produce no events.
    const events = detector.detectEvents({ catalog: selectedWorkspace(catalog, selection), catalogIsCurrent })
    // While the app is open, the user can see these changes there, so don't send notifications.
    if (isAppActive()) return
    for (const event of events) if (isWanted(event)) notify(event, catalog)
  }, [detector, catalog, selection, catalogIsCurrent])
}

function isWanted(event: NotifiableSessionEvent): boolean {
  // The workers of a hub follow the setting of the hub, even if they work in another project.
  const mode = getProjectNotificationMode(event.hubId ?? event.projectId)
  // Translates the category into the kind of change that project modes know: requests for input
  // count as waiting, and everything else as finished. Both the category and the mode must allow
  // the event.
  const change = event.category === 'agentInput' ? 'waiting' : 'finished'
  return isNotificationCategoryEnabled(event.category) && shouldNotifyForProjectMode(mode, change)
}

function notify(
  { title, projectId, waiting, category, finished, hasBusyWorkers, opens }: NotifiableSessionEvent,
  catalog: Catalog,
): void {
  // May find nothing, for example for a project missing from the catalog. The notification then
  // has no subtitle, as with a container project.
  const project = catalog.projects.find(({ id }) => id === projectId)
  // An agent that has failed, reached a usage limit or was interrupted has stopped without finishing its work.
  const endText = !finished ? t('Stopped') : hasBusyWorkers ? t('Replied') : t('Finished')
  showNotification({
    title: title || t('Session'),
    ...(project && !project.container && { subtitle: project.name }),
    body: category === 'agentFinished' ? endText : waitingForUserText(waiting),
    data: opens,
  })
}

function useOpenTappedNotification(): void {
  useTappedNotification(async ({ projectId, sessionId, hubId, threadId, tarnbotId, roomId }) => {
    // Cleared before anything else, so the same tap is not handled again later, even if the user
    // decides to stay on the current page.
    notifications.clearLastNotificationResponseAsync().catch(() => {})
    dismissQuestions()
    dismissTextPrompt()
    // Open questions and prompts are already closed at this point, but the other overlays close
    // only after the user agrees to discard. If the user refuses, nothing is opened.
    if (!(await confirmDiscard())) return
    closeOverlaysRequestedListeners.notify()
    // The data comes from the notification's payload, so each id is checked before use. A chat
    // needs both ids; with only one of them the later cases are tried, and if none matches, no
    // page opens.
    if (typeof projectId === 'string' && typeof sessionId === 'string') {
      returnToHomeAndOpen(chatHref(projectId, sessionId))
    } else if (typeof hubId === 'string') {
      // With a threadId the page gets the worker's chat as well as the hub; without one it gets
      // only the hub.
      const params = typeof threadId === 'string' ? { hubId, threadId } : { hubId }
      returnToHomeAndOpen({ pathname: '/hub-chat/[hubId]', params })
    } else if (typeof tarnbotId === 'string') {
      returnToHomeAndOpen({ pathname: '/tarnbot/[tarnbotId]', params: { tarnbotId } })
    } else if (typeof roomId === 'string') {
      returnToHomeAndOpen({ pathname: '/tarnbot-room/[roomId]', params: { roomId } })
    }
  })
}
