// The model picker as a screen of its own. Its header belongs to whichever page of the picker is open.
import { Stack } from 'expo-router'
import { useState } from 'react'
import { useT } from '@/i18n'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { ModelPickerView, type PickerSubpage } from '../picker/ModelPickerView'

export function ModelsScreen() {
  const t = useT()
  const { projectId, sessionId } = useAddressParams<{ projectId?: string; sessionId?: string }>()
  const [subpage, setSubpage] = useState<PickerSubpage | undefined>()
  return (
    <>
      <Stack.Screen
        options={{
          title: subpage?.title ?? t('Choose model'),
          headerLeft: () => <LeaveButton back={!!subpage} onPress={subpage?.onBack ?? leaveScreen} />,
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
