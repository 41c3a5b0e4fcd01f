// The notification categories that the user has enabled, for all chats and computers.
import { useMemo } from 'react'
import { t } from '@/i18n'
import { storedPreference, usePreference } from '@/platform/storedPreference'
import { list, readValue, text } from '@/tarn/shapes/shapes'

export type NotificationCategoryId = 'agentInput' | 'agentFinished' | 'tarnbotMessages'

interface NotificationCategory {
  readonly id: NotificationCategoryId
  /** In the current language. */
  readonly label: string
}

const createCategory = (id: NotificationCategoryId, name: () => string): NotificationCategory => ({
  id,
  // A getter translates at each read. A plain property would keep the language that was in use
  // when the module was loaded.
  get label() {
    return name()
  },
})

export const NOTIFICATION_CATEGORIES: readonly NotificationCategory[] = [
  createCategory('agentInput', () => t('Approvals and questions')),
  createCategory('agentFinished', () => t('Agent finished')),
  createCategory('tarnbotMessages', () => t('Messages from Tarnbots')),
]

/**
 * Stores the disabled ids, not the enabled ones, so a category that the list doesn't mention
 * counts as enabled.
 */
const disabledCategories = storedPreference<readonly NotificationCategoryId[]>(
  'notifications.disabled',
  (stored, source) => {
    const saved = readValue(list(text), stored, source)
    // Filtering the known ids by the saved ones, not the reverse, drops unknown ids and
    // duplicates: `gone, agentFinished, agentFinished` becomes `agentFinished`.
    return saved && NOTIFICATION_CATEGORIES.map(({ id }) => id).filter(id => saved.includes(id))
  },
  [],
)

export function isNotificationCategoryEnabled(id: NotificationCategoryId): boolean {
  return !disabledCategories.get().includes(id)
}

export function setNotificationCategoryEnabled(id: NotificationCategoryId, enabled: boolean): void {
  // Taking the id out first keeps it from being listed twice when a category is disabled again.
  const others = disabledCategories.readLatest().filter(otherId => otherId !== id)
  disabledCategories.set(enabled ? others : [...others, id])
}

export function useNotificationPreferences() {
  const [disabledIds] = usePreference(disabledCategories)
  // The object keeps its identity until the disabled ids change, so it can serve as a hook
  // dependency.
  return useMemo(
    () => ({
      enabled: (id: NotificationCategoryId) => !disabledIds.includes(id),
      setEnabled: setNotificationCategoryEnabled,
    }),
    [disabledIds],
  )
}
