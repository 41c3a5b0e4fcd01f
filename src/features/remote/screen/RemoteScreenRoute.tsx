// The address of the remote screen: which surface it shows, and where marked pictures of it go.
import { Stack } from 'expo-router'
import { useComputerName } from '@/features/connection/useComputerName'
import { useChatDraftKey } from '@/features/sessions/outgoing'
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
  // A link on another site may lead here, but says nothing of whose screen this is.
  const title = mode === 'desktop' ? computer : chat?.title
  const session = useRemoteSession({ mode, threadId, title: title ?? '' })
  return (
    // A turned phone may have a drawer beside the other screens, which counts the edge on its side as covered.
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
