// The sheet that holds everything about one Tarnbot.
import { Stack, useGlobalSearchParams } from 'expo-router'
import { useT } from '@/i18n'
import { modalStackOptions } from '@/ui/navigation/headerOptions'
import { sheetScreenLayout } from '@/ui/navigation/headerPieces'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { androidBackHeader } from '@/ui/settings/androidBackHeader'
import { ModalSheet } from '@/ui/sheets/ModalSheet'
import { useColors } from '@/ui/theme/theme'
import { useTarnbot } from '../useTarnbot'

export function TarnbotProfileLayout() {
  const t = useT()
  const colors = useColors()
  const { tarnbotId = '' } = useGlobalSearchParams<{ tarnbotId?: string }>()
  const name = useTarnbot(tarnbotId)?.name || t('Tarnbot')
  const back = (title: string) => ({ title, ...androidBackHeader(`${name} · ${title}`) })
  return (
    <ModalSheet onClose={leaveScreen}>
      <Stack screenOptions={modalStackOptions(colors)} screenLayout={sheetScreenLayout(colors.sheet)}>
        <Stack.Screen
          name="index"
          options={{ title: '', headerLeft: () => <LeaveButton onPress={leaveScreen} /> }}
        />
        <Stack.Screen name="edit" options={back(t('Edit'))} />
        <Stack.Screen name="memory" options={back(t('Memory recall'))} />
        <Stack.Screen name="library" options={back(t('Library'))} />
        <Stack.Screen name="computer" options={back(t('Computer'))} />
        <Stack.Screen name="projects" options={back(t('Projects'))} />
        <Stack.Screen name="model-options" options={back(t('Options'))} />
        <Stack.Screen
          name="document"
          options={{ title: '', headerLeft: () => <LeaveButton back onPress={leaveScreen} /> }}
        />
        <Stack.Screen name="file" options={back('')} />
      </Stack>
    </ModalSheet>
  )
}
