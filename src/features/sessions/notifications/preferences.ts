// Which notifications the user wants: one list for the whole app.
import { useMemo, useSyncExternalStore } from 'react'
import { t } from '@/i18n'
import { store } from '@/platform/store'
import { list, readJson, text } from '@/tarn/shapes/shapes'
import { createListeners } from '@/ui/listeners'

export type NotificationCategoryId = 'agentInput' | 'agentFinished' | 'tarnbotMessages'

export interface NotificationCategory {
  readonly id: NotificationCategoryId
  /** In the language of the moment. */
  readonly label: string
}

const category = (id: NotificationCategoryId, name: () => string): NotificationCategory => ({
  id,
  // A getter, so that the name is translated at each read and not once when the module loads.
  get label() {
    return name()
  },
})

export const NOTIFICATION_CATEGORIES: readonly NotificationCategory[] = [
  category('agentInput', () => t('Approvals and questions')),
  category('agentFinished', () => t('Agent finished')),
  category('tarnbotMessages', () => t('Messages from Tarnbots')),
]

const KEY = 'notifications.disabled'
const listeners = createListeners()
/**
 * Null until the first read. Later reads return the same array until a setting changes, as
 * `useSyncExternalStore` requires: a new array at each read would make it render again and again.
 */
let disabled: readonly NotificationCategoryId[] | null = null

function readDisabled(): readonly NotificationCategoryId[] {
  if (disabled) return disabled
  // Set before reading, so that after a failure the empty list stays and the store isn't read
  // again.
  disabled = []
  try {
    const saved = readJson(list(text), store.get(KEY), 'notification settings') ?? []
    // Filters the known categories by the saved ids, not the reverse. This drops unknown ids and
    // duplicates: `gone, agentFinished, agentFinished` becomes `agentFinished`.
    disabled = NOTIFICATION_CATEGORIES.map(({ id }) => id).filter(id => saved.includes(id))
  } catch {
    // An unreadable list turns nothing off.
  }
  return disabled
}

export function isNotificationEnabled(id: NotificationCategoryId): boolean {
  return !readDisabled().includes(id)
}

export function setNotificationEnabled(id: NotificationCategoryId, enabled: boolean): void {
  // Taking the id out first keeps it from being listed twice when it is turned off again. The
  // result is a new array, by which the hook notices the change.
  const others = readDisabled().filter(one => one !== id)
  disabled = enabled ? others : [...others, id]
  try {
    store.set(KEY, JSON.stringify(disabled))
  } catch {
    // The choice then holds until the app ends.
  }
  listeners.notify()
}

export function useNotificationPreferences() {
  const now = useSyncExternalStore(listeners.subscribe, readDisabled, readDisabled)
  return useMemo(
    () => ({
      enabled: (id: NotificationCategoryId) => !now.includes(id),
      setEnabled: setNotificationEnabled,
    }),
    [now],
  )
}
