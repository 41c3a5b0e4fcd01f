// Navigation stack of the project pages.
import { Stack } from 'expo-router'
import { useT } from '@/i18n'
import { sheetScreenLayout } from '@/ui/navigation/headerComponents'
import { modalStackOptions } from '@/ui/navigation/headerOptions'
import { useColors } from '@/ui/theme/theme'

/**
 * The page of a single project starts with an empty title, because its name is known only after
 * the project has been looked up. `ProjectPage` then sets the title through its own options.
 */
export function ProjectsLayout() {
  const t = useT()
  const colors = useColors()
  return (
    <Stack screenOptions={modalStackOptions(colors)} screenLayout={sheetScreenLayout(colors.sheet)}>
      <Stack.Screen name="index" options={{ title: t('Projects') }} />
      <Stack.Screen name="[projectId]" options={{ title: '' }} />
    </Stack>
  )
}
