// Tells, while the app is not in front, that a Tarnbot needs the user or has replied, and that a room waits.
import { useEffect, useEffectEvent, useRef } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { plainText } from '@/features/markdown/text/plainText'
import { useNotificationPreferences } from '@/features/notifications/preferences'
import { tell } from '@/features/notifications/tell'
import { readTarnbotPrefs } from '@/features/roster/preferences'
import { useRoomsBehind } from '@/features/roster/roster'
import { useWorkspaceStore } from '@/features/sessions/useWorkspace'
import { t } from '@/i18n'
import { notifications } from '@/platform/notifications'
import type { Tarnbot, TarnbotRoom } from '@/tarn/adapter/records'
import { type TarnbotAlertRow, tarnbotAlerts } from '@/tarn/tarnbots/signals'
import { headOf } from '@/tarn/tools/payload'
import { isAppActive } from '@/ui/activity/appActive'

const LONGEST_BODY = 240

export function TarnbotNotifications() {
  return notifications.available ? <TarnbotAlerts /> : null
}

export function TarnbotAlerts() {
  const { catalog, catalogIsCurrent, computer } = useConnection()
  const { enabled } = useNotificationPreferences()
  const workspace = useWorkspaceStore()
  /** Null until the lists are current: what changed while the computer was away is no news afterwards. */
  const last = useRef<ReadonlyMap<string, Tarnbot> | null>(null)
  const look = useEffectEvent((tarnbots: readonly Tarnbot[] | null) => {
    const before = last.current
    last.current = tarnbots && new Map(tarnbots.map(tarnbot => [tarnbot.id, tarnbot]))
    if (!before || !tarnbots || !enabled('tarnbotMessages') || isAppActive()) return
    const { mutedIds } = readTarnbotPrefs(computer?.id)
    // The chat of one that is hidden on this phone doesn't open.
    const shown = new Set(workspace.value().tarnbots.map(({ id }) => id))
    for (const news of tarnbotAlerts(before, tarnbots, mutedIds)) if (shown.has(news.tarnbot.id)) tellOf(news)
  })
  useEffect(() => look(catalogIsCurrent ? catalog.tarnbots : null), [catalogIsCurrent, catalog.tarnbots])
  useRoomAlerts()
  return null
}

function useRoomAlerts(): void {
  const { catalogIsCurrent } = useConnection()
  const { enabled } = useNotificationPreferences()
  const wanted = enabled('tarnbotMessages')
  const { rooms, loaded } = useRoomsBehind(wanted)
  const last = useRef<ReadonlySet<string> | null>(null)
  const look = useEffectEvent((known: readonly TarnbotRoom[] | null) => {
    const before = last.current
    last.current = known && new Set(known.filter(({ waiting }) => waiting).map(({ id }) => id))
    if (!before || !known || !wanted || isAppActive()) return
    for (const { id, name, waiting } of known) {
      if (waiting && !before.has(id)) tell({ title: name, body: t('Needs you'), data: { roomId: id } })
    }
  })
  useEffect(() => look(catalogIsCurrent && loaded ? rooms : null), [catalogIsCurrent, loaded, rooms])
}

function tellOf({ tarnbot, kind }: TarnbotAlertRow): void {
  const said = plainText(headOf(tarnbot.lastMessage, LONGEST_BODY)).trim()
  tell({
    title: tarnbot.name,
    body: kind === 'needs-you' ? t('Needs you') : said || t('Finished'),
    data: { tarnbotId: tarnbot.id },
  })
}
