// Navigation stack of the apps screens. They share one `AppsStore`.
import { Stack, useLocalSearchParams } from 'expo-router'
import { sharedName } from '@/features/shell/places/navigationDestinations'
import { useT } from '@/i18n'
import { sheetScreenLayout } from '@/ui/navigation/headerComponents'
import { modalStackOptions } from '@/ui/navigation/headerOptions'
import { androidBackHeader, tabPageHeaderOptions } from '@/ui/settings/androidBackHeader'
import { useColors } from '@/ui/theme/theme'
import { AppsProvider } from './AppsProvider'

/**
 * Puts the `index`, `add` and `item` screens in one stack inside a single `AppsProvider`, so a
 * change made on one of them reaches the others through the same store. The project comes from the
 * route, and both `add` and `item` are presented as modals.
 */
export function AppsLayout() {
  const t = useT()
  const title = sharedName('plugins')
  const colors = useColors()
  const { projectId } = useLocalSearchParams<{ projectId?: string }>()
  // `as const` keeps `'modal'` a literal type, because a plain string isn't accepted as a
  // presentation.
  const modalOptions = (name: string) =>
    ({ title: name, presentation: 'modal', ...androidBackHeader(name, null, true) }) as const
  return (
    <AppsProvider projectId={projectId || undefined}>
      <Stack screenOptions={modalStackOptions(colors)} screenLayout={sheetScreenLayout(colors.sheet)}>
        <Stack.Screen name="index" options={{ title, ...tabPageHeaderOptions(title) }} />
        <Stack.Screen name="add" options={modalOptions(t('Add a connector'))} />
        <Stack.Screen name="item" options={modalOptions('')} />
      </Stack>
    </AppsProvider>
  )
}
