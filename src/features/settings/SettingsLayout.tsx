// Navigation stack of all pages under /settings.
import { Stack } from 'expo-router'
import { placeName } from '@/features/shell/places/navigationDestinations'
import { type TextKey, useLanguage, useT } from '@/i18n'
import { sheetScreenLayout } from '@/ui/navigation/headerComponents'
import { modalStackOptions } from '@/ui/navigation/headerOptions'
import { androidBackHeader, tabPageHeaderOptions } from '@/ui/settings/androidBackHeader'
import { SettingsOpaqueHeaderContext } from '@/ui/settings/SettingsPage'
import { useColors } from '@/ui/theme/theme'

/**
 * Declares the stack's screens with translated titles and a shared header style. Each name has to
 * match a route under /settings, because expo-router finds the page by it. Screens from this table
 * get their title through t; services and devices are declared apart, as their titles come from
 * placeName and from an inline pair of translations. Titles are worked out during rendering, so
 * they follow the language.
 */
const PAGES: readonly (readonly [name: string, title: TextKey])[] = [
  ['appearance', 'Appearance'],
  ['notifications', 'Notifications'],
  ['advanced', 'Advanced'],
  ['providers', 'Default model'],
  ['permissions', 'Before Tarn acts'],
  ['library', 'Library'],
  ['usage', 'Usage and limits'],
  ['models', 'Models'],
  ['connection', 'About this connection'],
  ['workspace', 'Shown on this phone'],
]

export function SettingsLayout() {
  const t = useT()
  const language = useLanguage()
  const colors = useColors()
  // The title is given twice: as the screen's own option and to androidBackHeader, whose options
  // come last and win where both set the same one.
  const pageOptions = (title: string) => ({ title, ...androidBackHeader(title) })
  // The two header entries must come after the spread, so that they replace whatever
  // modalStackOptions sets for them.
  const screenOptions = {
    ...modalStackOptions(colors),
    headerTransparent: false,
    headerStyle: { backgroundColor: colors.paper },
  }
  return (
    <SettingsOpaqueHeaderContext value={true}>
      <Stack
        screenOptions={screenOptions}
        screenLayout={sheetScreenLayout(colors.paper, { skipHeaderBlur: true })}
      >
        <Stack.Screen
          name="index"
          options={{ title: t('Settings'), ...tabPageHeaderOptions(t('Settings')) }}
        />
        {PAGES.map(([name, title]) => (
          <Stack.Screen key={name} name={name} options={pageOptions(t(title))} />
        ))}
        <Stack.Screen name="services" options={pageOptions(placeName('modelsAndAgents', language))} />
        <Stack.Screen name="devices" options={pageOptions(t({ en: 'Connections', zh: '连接' }))} />
      </Stack>
    </SettingsOpaqueHeaderContext>
  )
}
