// The model picker as a screen of its own. Its header belongs to whichever page of the picker is open.
import { Stack, useLocalSearchParams } from 'expo-router'
import { useState } from 'react'
import { useT } from '@/i18n'
import { HeaderButton } from '@/ui/navigation/headerPieces'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { ModelPickerView, type PickerSubpage } from '../picker/ModelPickerView'

export function ModelsScreen() {
  const t = useT()
  const { projectId, sessionId } = useLocalSearchParams<{ projectId?: string; sessionId?: string }>()
  const [subpage, setSubpage] = useState<PickerSubpage | undefined>()
  return (
    <>
      <Stack.Screen
        options={{
          title: subpage?.title ?? t('Choose model'),
          headerLeft: () =>
            subpage ? (
              <HeaderButton round icon="back" label={t('Back')} onPress={subpage.onBack} />
            ) : (
              <HeaderButton round icon="close" label={t('Close')} onPress={leaveScreen} />
            ),
        }}
      />
      <ModelPickerView
        projectId={projectId}
        sessionId={sessionId}
        onChosen={leaveScreen}
        onSubpageChange={setSubpage}
      />
    </>
  )
}
