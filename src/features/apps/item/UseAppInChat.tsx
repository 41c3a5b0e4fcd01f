// Adds a connected app to a conversation: the one that the user came from, or one that the user picks.
import { useRouter } from 'expo-router'
import { useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { openConversationFromPage, openNewChat } from '@/features/shell/chatNavigation'
import { useT } from '@/i18n'
import type { ChatApp } from '@/tarn/appChatReference'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { appChatTarget, chooseApp, originFor } from '../appChatSelection'

interface UseAppInChatProps {
  app: ChatApp
  /** True while an action on the item is running. */
  busy: boolean
}

export function UseAppInChat({ app, busy }: UseAppInChatProps) {
  const t = useT()
  const router = useRouter()
  const { fromChat } = useRouteParams<{ fromChat?: string }>()
  const { connected, computer } = useConnection()
  const tarnbots = useWorkspaceSelector(workspace => workspace.tarnbots)
  // The sheet is open only while `isReady` holds as well. Losing the connection or starting an
  // action closes it without resetting this flag.
  const [isChoosing, setIsChoosing] = useState(false)
  const fingerprint = computer?.id
  // Decides between the two forms of the button. With an origin the app goes straight to that
  // conversation, and without one the user picks from a sheet.
  const origin = originFor(fromChat, fingerprint)
  const isReady = connected && !busy

  if (origin) {
    return (
      <PrimaryButton
        label={t('Add to this conversation')}
        disabled={!isReady}
        onPress={() => {
          // Must come before the navigation, so that the app is already chosen for the
          // conversation when its screen appears. `dismissTo` goes back to that screen instead of
          // stacking a second copy on top.
          chooseApp(origin.target, app)
          router.dismissTo(origin.href)
        }}
      />
    )
  }
  // Without a `tarnbotId` the app goes to a new chat.
  const openChatWithApp = (tarnbotId?: string) => {
    const target = appChatTarget(fingerprint, tarnbotId)
    // Checked again at the moment of the press. Without a target there is nothing to attach the
    // app to, so no conversation is opened either.
    if (!isReady || !target) return
    chooseApp(target, app)
    if (tarnbotId) openConversationFromPage({ pathname: '/tarnbot/[tarnbotId]', params: { tarnbotId } })
    else openNewChat()
  }
  return (
    <>
      <PrimaryButton
        label={t('Use in a chat')}
        disabled={!isReady || !fingerprint}
        onPress={() => setIsChoosing(true)}
      />
      <ChoiceSheet
        open={isChoosing && isReady}
        onClose={() => setIsChoosing(false)}
        title={t('Choose a conversation')}
        sections={[
          [{ label: t('New chat'), icon: 'compose', onPress: () => openChatWithApp() }],
          tarnbots.map(({ id, name }) => ({
            label: name,
            icon: 'bot',
            // The id selects both the target that gets the app and the conversation that opens, so
            // the two can't differ.
            onPress: () => openChatWithApp(id),
          })),
        ]}
      />
    </>
  )
}
