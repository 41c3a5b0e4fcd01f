// The sheet over the current screen in which a chat's model is chosen from anywhere.
import { Stack } from 'expo-router'
import { useT } from '@/i18n'
import { modalStackOptions } from '@/ui/navigation/headerOptions'
import { sheetScreenLayout } from '@/ui/navigation/headerPieces'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { ModalSheet } from '@/ui/sheets/ModalSheet'
import { useColors } from '@/ui/theme/theme'

export function ModelsLayout() {
  const t = useT()
  const colors = useColors()
  return (
    <ModalSheet onClose={leaveScreen}>
      <Stack
        screenOptions={{ ...modalStackOptions(colors), headerTitleAlign: 'center' }}
        screenLayout={sheetScreenLayout(colors.sheet)}
      >
        <Stack.Screen
          name="index"
          options={{
            title: t('Agent and model'),
            headerLeft: () => <LeaveButton onPress={leaveScreen} />,
          }}
        />
      </Stack>
    </ModalSheet>
  )
}
