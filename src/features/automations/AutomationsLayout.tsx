// Navigation stack of the pages for scheduled tasks.
import { Stack } from 'expo-router'
import { useT } from '@/i18n'
import { sheetScreenLayout } from '@/ui/navigation/headerComponents'
import { modalStackOptions } from '@/ui/navigation/headerOptions'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { useColors } from '@/ui/theme/theme'

/**
 * Declares the screens of the stack and gives each a title before its content is known. The modal
 * stack options and the sheet layout take the current theme colors, so they follow a change of
 * theme.
 */
export function AutomationsLayout() {
  const t = useT()
  const colors = useColors()
  // For "edit" and "pick" these are starting values: both screens set their own title and header
  // when they render.
  const backHeaderOptions = (title: string) => ({ title, ...androidBackHeader(title) })
  return (
    <Stack screenOptions={modalStackOptions(colors)} screenLayout={sheetScreenLayout(colors.sheet)}>
      <Stack.Screen name="index" options={{ title: t('Scheduled tasks') }} />
      <Stack.Screen name="[automationId]" options={backHeaderOptions(t('Scheduled tasks'))} />
      <Stack.Screen name="edit" options={backHeaderOptions(t('New task'))} />
      <Stack.Screen name="pick" options={backHeaderOptions('')} />
    </Stack>
  )
}
