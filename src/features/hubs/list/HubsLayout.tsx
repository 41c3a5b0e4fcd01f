// Navigation stack for the pages about coordinated projects.
import { Stack } from 'expo-router'
import { useT } from '@/i18n'
import { sheetScreenLayout } from '@/ui/navigation/headerComponents'
import { modalStackOptions, TAB_PAGE_HEADER } from '@/ui/navigation/headerOptions'
import { useColors } from '@/ui/theme/theme'

export function HubsLayout() {
  const t = useT()
  const colors = useColors()
  const title = t('Projects (coordinated)')
  const listLayout = sheetScreenLayout(colors.sheet)
  // The overview page has no fade below its header, because its tabs start directly under the header.
  const overviewLayout = sheetScreenLayout(colors.sheet, { fadeHeight: 0 })
  return (
    <Stack
      screenOptions={modalStackOptions(colors)}
      screenLayout={({ route, children }) =>
        (route.name === '[hubId]' ? overviewLayout : listLayout)({ children })
      }
    >
      <Stack.Screen name="index" options={{ ...TAB_PAGE_HEADER, title, headerTitleAlign: 'center' }} />
      <Stack.Screen name="[hubId]" options={{ title: t('Overview') }} />
    </Stack>
  )
}
