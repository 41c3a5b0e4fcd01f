// What settings with pages of their own are set to, in a word or two.
import { NOTIFICATION_CATEGORIES, useNotificationPreferences } from '@/features/notifications/preferences'
import {
  useNotificationsAvailable,
  useNotificationsBlocked,
} from '@/features/notifications/SessionNotifications'
import { useT } from '@/i18n'
import { useAppearancePreference } from '@/ui/theme/appearance'

export function useAppearanceWord(): string {
  const t = useT()
  const [preference] = useAppearancePreference()
  return { system: t('System'), dark: t('Dark'), light: t('Light') }[preference]
}

interface NotificationWords {
  words: string
  /** No notification will come. */
  silent: boolean
}

/** `allOn` is said when every kind is on. */
export function useNotificationWords(allOn: string): NotificationWords {
  const t = useT()
  const { enabled } = useNotificationPreferences()
  const available = useNotificationsAvailable()
  const blocked = useNotificationsBlocked()
  if (!available) return { words: t('Not available'), silent: true }
  if (blocked) return { words: t('Off in system settings'), silent: true }
  const total = NOTIFICATION_CATEGORIES.length
  const n = NOTIFICATION_CATEGORIES.filter(({ id }) => enabled(id)).length
  if (n === 0) return { words: t('Off'), silent: true }
  return { words: n === total ? allOn : t('{n} of {total} on', { n, total }), silent: false }
}
