// Lets the user choose the events for which the phone shows notifications while the app is in the background.
import { Pressable } from 'react-native'
import {
  NOTIFICATION_CATEGORIES,
  type NotificationCategoryId,
  useNotificationPreferences,
} from '@/features/notifications/preferences'
import {
  useNotificationsAvailable,
  useNotificationsBlocked,
} from '@/features/notifications/SessionNotifications'
import { useT } from '@/i18n'
import type { IconName } from '@/ui/icons/Icon'
import { openPhonePermissions } from '@/ui/settings/phonePermissionSettings'
import { SettingsCard, SettingsNote } from '@/ui/settings/SettingsKit'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { SettingsSwitchRow } from '@/ui/settings/SettingsSwitchRow'
import { AppText } from '@/ui/text/AppText'

/**
 * Shows a switch for each notification category, with the preferences as the only place where the
 * choice is kept. Where notifications aren't available, a single note replaces the switches. If
 * the system blocks them, the switches stay usable and a note below leads to the phone's settings.
 * The record has to name an icon for each category id, so a new category doesn't compile without
 * one.
 */
const CATEGORY_ICONS: Readonly<Record<NotificationCategoryId, IconName>> = {
  agentInput: 'shield',
  agentFinished: 'check',
  tarnbotMessages: 'chat',
}

export function NotificationSettingsScreen() {
  const t = useT()
  // `enabled` is a function that is asked per category id, not a single flag for the whole app.
  const { enabled, setEnabled } = useNotificationPreferences()
  const blocked = useNotificationsBlocked()
  // The hook is called in the condition, before the early return, so it runs on every render.
  // Hooks must not be moved below this return, because React needs the same ones in the same order
  // each time.
  if (!useNotificationsAvailable()) {
    return (
      <SettingsPage>
        <SettingsNote>{t("This version of Tarn can't show notifications on this phone.")}</SettingsNote>
      </SettingsPage>
    )
  }
  return (
    <SettingsPage>
      <SettingsCard>
        {NOTIFICATION_CATEGORIES.map(({ id, label }) => (
          <SettingsSwitchRow
            key={id}
            icon={CATEGORY_ICONS[id]}
            label={label}
            value={enabled(id)}
            onChange={on => setEnabled(id, on)}
          />
        ))}
      </SettingsCard>
      {blocked && (
        <Pressable role="button" onPress={openPhonePermissions}>
          <SettingsNote>
            {t('Notifications are off for this app in system settings.')}{' '}
            <AppText variant="caption" tone="accent">
              {t('Open Settings')}
            </AppText>
          </SettingsNote>
        </Pressable>
      )}
    </SettingsPage>
  )
}
