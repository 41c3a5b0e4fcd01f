// Route of the remote screen. The parameters select the computer's screen or an agent's browser, and the chat that
// receives annotated pictures.
import { Stack } from 'expo-router'
import { useComputerName } from '@/features/connection/useComputerName'
import { useChatDraftKey } from '@/features/sessions/outgoingMessages'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import { SafeAreaProvider } from '@/platform/safeArea'
import { StatusBar } from '@/platform/systemBars'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { useRemoteSession } from '../session/useRemoteSession'
import { addAnnotationToDraft } from './addAnnotationToDraft'
import { RemoteScreenView } from './RemoteScreenView'

export function RemoteScreenRoute() {
  const t = useT()
  const { mode: modeParam, threadId } = useRouteParams()
  const computer = useComputerName()
  const { sessions } = useWorkspace()
  const mode = modeParam === 'browser' ? 'browser' : 'desktop'
  const chat = threadId ? sessions.find(({ id }) => id === threadId) : undefined
  const draftKey = useChatDraftKey(chat?.id)
  // Take the title from the phone's own data, not from the URL: a link on any website can open this route.
  const title = mode === 'desktop' ? computer : chat?.title
  const session = useRemoteSession({ mode, threadId, title: title ?? '' })
  return (
    // Measure the safe area again, because this screen fills the whole window. The measured area of other screens
    // leaves out the edge next to the drawer.
    <SafeAreaProvider>
      <Stack.Screen options={{ headerShown: false }} />
      <StatusBar style="light" animated />
      <RemoteScreenView
        mode={mode}
        session={session}
        onClose={leaveScreen}
        onAnnotated={annotated => {
          const label = mode === 'browser' ? t('Agent browser') : t('Computer screen')
          return addAnnotationToDraft(annotated, { draftKey, chat, label })
        }}
      />
    </SafeAreaProvider>
  )
}
