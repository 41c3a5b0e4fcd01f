// The model picker as a screen of its own. Its header belongs to whichever page of the picker is open.
import { Stack } from 'expo-router'
import { useState } from 'react'
import { chatPlace } from '@/features/sessions/chatPlace'
import { UnknownPlace } from '@/features/sessions/UnknownPlace'
import { isTarnbotConversation, useInWorkspace } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { ModelPickerView, type PickerSubpage } from '../picker/ModelPickerView'

export function ModelsScreen() {
  const t = useT()
  const { projectId = '', sessionId = '' } = useAddressParams<Record<string, string>>()
  const projects = useInWorkspace(workspace => workspace.routeProjects)
  const [subpage, setSubpage] = useState<PickerSubpage | undefined>()
  if (!chatPlace(projects, projectId) && !isTarnbotConversation(sessionId))
    return <UnknownPlace instead="/" />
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
        sessionId={sessionId || undefined}
        onChosen={leaveScreen}
        onSubpageChange={setSubpage}
      />
    </>
  )
}
