// Overview of everything the user can customize. Each row shows its current value and leads to the page where it can be
// changed.
import { Stack, useRouter } from 'expo-router'
import { useState } from 'react'
import { View } from 'react-native'
import { AppsProvider } from '@/features/apps/AppsProvider'
import { connectedCount } from '@/features/apps/appListings'
import { useApps } from '@/features/apps/useApps'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { NavBarSheet } from '@/features/navigation/tabs/NavBarSheet'
import { useTabs } from '@/features/navigation/tabs/pinnedTabs'
import { placeLabel } from '@/features/shell/places/navigationDestinations'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { HeaderBlur } from '@/ui/navigation/headerComponents'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { SettingsCard, SettingsHeading } from '@/ui/settings/SettingsKit'
import { SettingsPage, SettingsRow } from '@/ui/settings/SettingsPage'
import { readableTextColor } from '@/ui/text/readableTextColor'
import {
  centeredSquareStyle,
  type Palette,
  RADIUS_CURVE,
  radii,
  useColors,
  withAlpha,
} from '@/ui/theme/theme'
import { PhoneCameraRow } from './PhoneCameraRow'
import { useAppearancePreferenceLabel, useNotificationSettingsSummary } from './settingSummaries'

/**
 * Lists what can be customized in three groups: chats and apps, the computer, and this phone.
 * `CustomizeAppScreen` only puts the provider of the apps around `CustomizeContent`, which reads
 * the current values from hooks and draws the rows. Most rows push a route. The tab bar row
 * instead sets local state that opens `NavBarSheet` over the page. `ColorBadgeIcon` gives the rows
 * their tinted icons.
 */
export function CustomizeAppScreen() {
  return (
    <AppsProvider>
      <CustomizeContent />
    </AppsProvider>
  )
}

/**
 * Kept apart from `CustomizeAppScreen` because a React context only reaches components below its
 * provider. `useApps` is called here, so `AppsProvider` has to be rendered by a component further
 * up.
 */
function CustomizeContent() {
  const t = useT()
  const router = useRouter()
  const colors = useColors()
  // Used for values that ask for attention: "Set up" while no computer is connected, and the
  // notification summary when `isSilent` is set. Otherwise `valueColor` is undefined and the row
  // keeps its default colour.
  const accent = readableTextColor(colors, 'accent')
  const connected = useIsComputerConnected()
  // The apps row shows its count only once the list is loaded and without notices about
  // unavailable parts. Before that, or with even one notice, the value is left out, since a count
  // of an incomplete list could be too low.
  const { items, loaded, unavailableNotices } = useApps()
  const { tabs } = useTabs()
  const appearance = useAppearancePreferenceLabel()
  // The text passed in is the wording this page supplies for the summary. The settings' home
  // passes a different one, "On", to its own hook.
  const notifications = useNotificationSettingsSummary(t('All on'))
  // The sheet is mounted all the time and is shown or hidden through its `open` prop. `onClose`
  // has to set this back to false, or the sheet would stay open.
  const [isEditingTabs, setIsEditingTabs] = useState(false)
  // Needed twice: as the title of the screen and as an argument of the Android header, whose
  // options are spread after `title` and so win where both set the same key.
  const title = t('Customize')
  return (
    <>
      <Stack.Screen options={{ title, ...androidBackHeader(title, null, true) }} />
      <SettingsPage>
        <SettingsHeading first>{t('Chats and apps')}</SettingsHeading>
        <SettingsCard>
          <SettingsRow
            icon={<ColorBadgeIcon name="puzzle" color="accent" />}
            label={placeLabel('apps')}
            value={
              loaded && unavailableNotices.length === 0
                ? t('{n} connected', { n: connectedCount(items) })
                : undefined
            }
            onPress={() => router.push('/apps')}
          />
          <SettingsRow
            icon={<ColorBadgeIcon name="bot" color="brandCoral" />}
            label={placeLabel('tarnbots')}
            onPress={() => router.push('/tarnbots')}
          />
          <SettingsRow
            icon={<ColorBadgeIcon name="automation" color="warning" />}
            label={t('Scheduled tasks')}
            onPress={() => router.push('/automations')}
          />
        </SettingsCard>

        <SettingsHeading>{t('On your computer')}</SettingsHeading>
        <SettingsCard>
          <SettingsRow
            icon={<ColorBadgeIcon name="computer" color="success" />}
            label={t('This computer')}
            value={connected ? t('Connected') : t('Set up')}
            valueColor={connected ? undefined : accent}
            onPress={() => router.push('/computer')}
          />
        </SettingsCard>

        <SettingsHeading>{t('This phone')}</SettingsHeading>
        <SettingsCard>
          <SettingsRow
            icon={<ColorBadgeIcon name="grid" color="warning" />}
            label={t('Customize tab bar')}
            value={t('{n} pinned', { n: tabs.length })}
            onPress={() => {
              // The tap is felt at once, before the state change renders the open sheet.
              haptics.selection()
              setIsEditingTabs(true)
            }}
          />
          <PhoneCameraRow icon={<ColorBadgeIcon name="camera" color="inkSecondary" />} />
          <SettingsRow
            icon={<ColorBadgeIcon name="appearance" color="accent" />}
            label={t('Appearance')}
            value={appearance}
            onPress={() => router.push('/settings/appearance')}
          />
          <SettingsRow
            icon={<ColorBadgeIcon name="notifications" color="danger" />}
            label={t('Notifications')}
            value={notifications.text}
            valueColor={notifications.isSilent ? accent : undefined}
            onPress={() => router.push('/settings/notifications')}
          />
        </SettingsCard>
      </SettingsPage>
      <HeaderBlur color={colors.sheet} />
      <NavBarSheet open={isEditingTabs} onClose={() => setIsEditingTabs(false)} />
    </>
  )
}

/**
 * In dp. The icon inside is 17 wide, so a centred one has (28 - 17) / 2 = 5.5 left on each side.
 */
const BADGE_SIZE = 28

/**
 * Takes the name of a palette colour and not the colour itself, so that the badge follows the
 * current theme. The same colour is used twice: in full for the icon and at 14 % opacity for the
 * square behind it.
 */
function ColorBadgeIcon({ name, color }: { name: IconName; color: keyof Palette }) {
  const colors = useColors()
  return (
    <View
      style={{
        ...centeredSquareStyle(BADGE_SIZE),
        borderRadius: radii.inline + 2,
        ...RADIUS_CURVE,
        backgroundColor: withAlpha(colors[color], 0.14),
      }}
    >
      <Icon name={name} size={17} color={colors[color]} />
    </View>
  )
}
