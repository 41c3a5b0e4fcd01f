// The composer of a chat that hasn't started. The phone creates the chat's id, so that files can be uploaded before the
// computer knows the chat.
import { useEffect } from 'react'
import type { MessageComposition } from '@/features/composer/messageComposition'
import { messageCompositionFor } from '@/features/composer/messageCompositionHooks'
import { useConnection } from '@/features/connection/useConnection'
import { outgoingMessageManager, useChatDraftKey } from '@/features/sessions/outgoingMessages'
import { newChatRequestedListeners } from '@/features/shell/chatNavigation'
import { focusFieldOnUserActivity } from '@/platform/autoFocus'
import { hasMouse } from '@/platform/mouse'
import type { AppMention } from '@/tarn/appChatReference'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { BaseChatComposer, type ChatComposerProps } from './BaseChatComposer'
import { clearImageModeOnSend, formatImageGenerationPrompt } from './imageGenerationMode'
import { projectIdUnlessPlaceholder } from './projectAndChat'
import type { ChatSettings } from './useChatSettings'

interface NewChatComposerProps extends ChatComposerProps {
  /** The git worktree in which the chat will run: "new" to create one, or the path of an existing one. */
  copy?: string
  onPickProject: () => void
  newChatId: string
  /** Called when the first message has been submitted. */
  onSent: () => void
  /** Called when the chat can be opened. Until the computer knows the chat, its screen shows the first message. */
  onOpen: (chatId: string) => void
}

export function NewChatComposer({
  copy,
  onPickProject,
  newChatId,
  onSent,
  onOpen,
  ...shared
}: NewChatComposerProps) {
  const { projectAndChat, settings } = shared
  const { project } = projectAndChat
  const homeComposition = messageCompositionFor(useChatDraftKey())
  useFocusOnTyping(homeComposition, shared.focused)
  const newChatDraftKey = useChatDraftKey(newChatId)
  const { command } = useConnection()
  const onSend = async (text: string, attachments: readonly Attachment[], appMention?: AppMention) => {
    const { image, setImage } = settings
    const delivery = outgoingMessageManager.outbox.submitMessage({
      conversationId: newChatId,
      text: formatImageGenerationPrompt(text, image),
      attachments,
      ...(appMention && { appMention }),
      start: {
        projectId: projectIdUnlessPlaceholder(project) ?? null,
        choice: startChoiceFrom(settings, copy),
      },
    })
    settings.clearPreparedChoice()
    onSent()
    await clearImageModeOnSend(delivery, image, setImage)
  }
  return (
    <BaseChatComposer
      {...shared}
      onPickProject={onPickProject}
      composerProps={{
        onSend,
        onChatStarted() {
          // The user may have continued typing while the chat was starting. Move that text to the new chat.
          const chatComposition = messageCompositionFor(newChatDraftKey)
          if (hasMouse()) homeComposition.moveTextTo(chatComposition)
          chatComposition.setState({ keyboardRequest: { visible: true } })
          onOpen(newChatId)
        },
        sendsOffline: true,
        newChatTarget: [project.id, copy].join('\n'),
        uploads: composerUploads(command, newChatId, outgoingMessageManager),
      }}
    />
  )
}

/**
 * On devices with a mouse, focuses the composer at the first mouse movement or key press. Starts waiting again whenever
 * the user asks for a new chat.
 */
function useFocusOnTyping(composition: MessageComposition, focused: boolean): void {
  useEffect(() => {
    if (!focused) return
    const wait = () =>
      focusFieldOnUserActivity(() => composition.setState({ keyboardRequest: { visible: true } }))
    let stopWaiting = wait()
    const stopListening = newChatRequestedListeners.subscribe(() => {
      stopWaiting()
      stopWaiting = wait()
    })
    return () => {
      stopWaiting()
      stopListening()
    }
  }, [focused, composition])
}

/**
 * Returns the settings of the new chat. All visible settings are included, because the computer would copy missing ones
 * from the project's last chat.
 */
function startChoiceFrom({ pick, model, access, plan }: ChatSettings, copy?: string) {
  return {
    ...pick,
    ...(model.accountId && { providerAccountId: model.accountId }),
    runtimeMode: access.mode,
    ...(copy && (copy === 'new' ? { workspaceMode: 'worktree' } : { worktreePath: copy })),
    ...(plan.on && { interactionMode: 'plan' }),
  }
}
