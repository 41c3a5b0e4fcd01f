// A sheet over the current screen in which the user can choose a chat's model. Any screen can open it.
import { Stack } from 'expo-router'
import { useT } from '@/i18n'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { sheetScreenLayout } from '@/ui/navigation/headerComponents'
import { modalStackOptions } from '@/ui/navigation/headerOptions'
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
            headerLeft: () => <BackOrCloseButton onPress={leaveScreen} />,
          }}
        />
      </Stack>
    </ModalSheet>
  )
}
