// Which notifications the user wants: one list for the whole app.
import { useMemo } from 'react'
import { t } from '@/i18n'
import { keptChoice, useKept } from '@/platform/keptChoice'
import { list, read, text } from '@/tarn/shapes/shapes'

export type NotificationCategoryId = 'agentInput' | 'agentFinished' | 'tarnbotMessages'

interface NotificationCategory {
  readonly id: NotificationCategoryId
  /** In the language of the moment. */
  readonly label: string
}

const category = (id: NotificationCategoryId, name: () => string): NotificationCategory => ({
  id,
  get label() {
    return name()
  },
})

export const NOTIFICATION_CATEGORIES: readonly NotificationCategory[] = [
  category('agentInput', () => t('Approvals and questions')),
  category('agentFinished', () => t('Agent finished')),
  category('tarnbotMessages', () => t('Messages from Tarnbots')),
]

const disabled = keptChoice<readonly NotificationCategoryId[]>(
  'notifications.disabled',
  (kept, source) => {
    const saved = read(list(text), kept, source)
    return saved && NOTIFICATION_CATEGORIES.map(({ id }) => id).filter(id => saved.includes(id))
  },
  [],
)

export function isNotificationEnabled(id: NotificationCategoryId): boolean {
  return !disabled.get().includes(id)
}

export function setNotificationEnabled(id: NotificationCategoryId, enabled: boolean): void {
  const others = disabled.latest().filter(one => one !== id)
  disabled.set(enabled ? others : [...others, id])
}

export function useNotificationPreferences() {
  const [now] = useKept(disabled)
  return useMemo(
    () => ({
      enabled: (id: NotificationCategoryId) => !now.includes(id),
      setEnabled: setNotificationEnabled,
    }),
    [now],
  )
}
