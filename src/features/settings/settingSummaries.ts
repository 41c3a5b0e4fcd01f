// Short texts with the current value of settings that have their own page.
import { NOTIFICATION_CATEGORIES, useNotificationPreferences } from '@/features/notifications/preferences'
import {
  useNotificationsAvailable,
  useNotificationsBlocked,
} from '@/features/notifications/SessionNotifications'
import { useT } from '@/i18n'
import { useAppearancePreference } from '@/ui/theme/colorScheme'

export function useAppearancePreferenceLabel(): string {
  const t = useT()
  const [preference] = useAppearancePreference()
  return { system: t('System'), dark: t('Dark'), light: t('Light') }[preference]
}

interface NotificationSettingsSummary {
  text: string
  /** The phone won't show any notifications. */
  isSilent: boolean
}

/** Summarizes which notifications are on. The text is `allOnText` if all categories are on. */
export function useNotificationSettingsSummary(allOnText: string): NotificationSettingsSummary {
  const t = useT()
  const { enabled } = useNotificationPreferences()
  const available = useNotificationsAvailable()
  const blocked = useNotificationsBlocked()
  if (!available) return { text: t('Not available'), isSilent: true }
  if (blocked) return { text: t('Off in system settings'), isSilent: true }
  const total = NOTIFICATION_CATEGORIES.length
  const n = NOTIFICATION_CATEGORIES.filter(({ id }) => enabled(id)).length
  if (n === 0) return { text: t('Off'), isSilent: true }
  return { text: n === total ? allOnText : t('{n} of {total} on', { n, total }), isSilent: false }
}
