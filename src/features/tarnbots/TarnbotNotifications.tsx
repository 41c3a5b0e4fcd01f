// Notifies the user while the app is in the background: when a Tarnbot has replied or needs an answer, and when a group
// chat is waiting.
import { useEffect, useEffectEvent, useRef } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useNotificationPreferences } from '@/features/notifications/preferences'
import { showNotification } from '@/features/notifications/showNotification'
import { useTarnbotRoomsForNotifications } from '@/features/roster/roster'
import { readTarnbotPrefs } from '@/features/roster/tarnbotPrefs'
import { useWorkspaceStore } from '@/features/sessions/useWorkspace'
import { t } from '@/i18n'
import { notifications } from '@/platform/notificationsApi'
import type { Tarnbot, TarnbotRoom } from '@/tarn/adapter/workspaceCatalog'
import { type TarnbotAlertRow, tarnbotAlerts } from '@/tarn/tarnbots/tarnbotStatusDotsAndAlerts'
import { isAppActive } from '@/ui/activity/appActive'
import { tarnbotNotificationText } from './tarnbotTexts'

export function TarnbotNotifications() {
  return notifications.available ? <TarnbotAlerts /> : null
}

export function TarnbotAlerts() {
  const { catalog, catalogIsCurrent, computer } = useConnection()
  const { enabled } = useNotificationPreferences()
  const workspace = useWorkspaceStore()
  /**
   * The Tarnbots at the last check, or null until the lists are synced. Changes from the time when the computer was
   * offline then cause no notifications.
   */
  const lastTarnbots = useRef<ReadonlyMap<string, Tarnbot> | null>(null)
  const notifyAboutChanges = useEffectEvent((tarnbots: readonly Tarnbot[] | null) => {
    const before = lastTarnbots.current
    lastTarnbots.current = tarnbots && new Map(tarnbots.map(tarnbot => [tarnbot.id, tarnbot]))
    if (!before || !tarnbots || !enabled('tarnbotMessages') || isAppActive()) return
    const { mutedIds } = readTarnbotPrefs(computer?.id)
    // Skip Tarnbots that are hidden on this phone, because their chats don't open.
    const visibleIds = new Set(workspace.value().tarnbots.map(({ id }) => id))
    for (const alertRow of tarnbotAlerts(before, tarnbots, mutedIds))
      if (visibleIds.has(alertRow.tarnbot.id)) notifyAboutTarnbot(alertRow)
  })
  useEffect(
    () => notifyAboutChanges(catalogIsCurrent ? catalog.tarnbots : null),
    [catalogIsCurrent, catalog.tarnbots],
  )
  useRoomNotifications()
  return null
}

function useRoomNotifications(): void {
  const { catalogIsCurrent } = useConnection()
  const { enabled } = useNotificationPreferences()
  const isEnabled = enabled('tarnbotMessages')
  const { rooms, loaded } = useTarnbotRoomsForNotifications(isEnabled)
  const lastWaitingIds = useRef<ReadonlySet<string> | null>(null)
  const notifyAboutWaitingRooms = useEffectEvent((currentRooms: readonly TarnbotRoom[] | null) => {
    const before = lastWaitingIds.current
    lastWaitingIds.current =
      currentRooms && new Set(currentRooms.filter(({ waiting }) => waiting).map(({ id }) => id))
    if (!before || !currentRooms || !isEnabled || isAppActive()) return
    for (const { id, name, waiting } of currentRooms) {
      if (waiting && !before.has(id))
        showNotification({ title: name, body: t('Needs you'), data: { roomId: id } })
    }
  })
  useEffect(
    () => notifyAboutWaitingRooms(catalogIsCurrent && loaded ? rooms : null),
    [catalogIsCurrent, loaded, rooms],
  )
}

function notifyAboutTarnbot(alertRow: TarnbotAlertRow): void {
  const { id, name } = alertRow.tarnbot
  showNotification({ title: name, body: tarnbotNotificationText(alertRow), data: { tarnbotId: id } })
}
