// The model picker as a separate screen. The header shows the title and the back button of the open page.
import { Stack } from 'expo-router'
import { useState } from 'react'
import { chatPlace } from '@/features/sessions/chatProject'
import { UnknownProjectRedirect } from '@/features/sessions/UnknownProjectRedirect'
import { isTarnbotConversation, useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { type ModelPickerSubpage, ModelPickerView } from '../picker/ModelPickerView'

export function ModelsScreen() {
  const t = useT()
  // A missing route parameter becomes an empty string. The view gets undefined instead of an empty
  // `sessionId`, because `useModelPicker` treats every defined id as a chat that already exists.
  const { projectId = '', sessionId = '' } = useRouteParams<Record<string, string>>()
  const projects = useWorkspaceSelector(workspace => workspace.routeProjects)
  // Undefined while the picker shows its main page. The view reports its open page through
  // `onSubpageChange`, and the header takes its title and back action from here.
  const [subpage, setSubpage] = useState<ModelPickerSubpage | undefined>()
  // Both checks must fail before the redirect, because a Tarnbot chat is valid without a project.
  if (!chatPlace(projects, projectId) && !isTarnbotConversation(sessionId))
    return <UnknownProjectRedirect redirectTo="/" />
  return (
    <>
      <Stack.Screen
        options={{
          title: subpage?.title ?? t('Choose model'),
          headerLeft: () => <BackOrCloseButton back={!!subpage} onPress={subpage?.onBack ?? leaveScreen} />,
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
