// The navigation stack of the "To-dos" tab.
import { Stack } from 'expo-router'
import { useT } from '@/i18n'
import { sheetScreenLayout } from '@/ui/navigation/headerComponents'
import { modalStackOptions } from '@/ui/navigation/headerOptions'
import { tabPageHeaderOptions } from '@/ui/settings/androidBackHeader'
import { useColors } from '@/ui/theme/theme'

/**
 * The header options of the tab page are spread after `title`, so whatever they set wins over it.
 * Both get the translated title, which follows the language through `useT`.
 */
export function TodosLayout() {
  const t = useT()
  const colors = useColors()
  return (
    <Stack screenOptions={modalStackOptions(colors)} screenLayout={sheetScreenLayout(colors.sheet)}>
      <Stack.Screen name="index" options={{ title: t('To-dos'), ...tabPageHeaderOptions(t('To-dos')) }} />
    </Stack>
  )
}
