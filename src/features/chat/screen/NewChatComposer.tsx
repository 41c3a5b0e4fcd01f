// The composer of a chat that has not started. The phone gives the chat its id, so that files can go up before the
// computer knows of it.
import { useEffect } from 'react'
import type { MessageComposition } from '@/features/composer/messageComposition'
import { messageCompositionFor } from '@/features/composer/useComposition'
import { useConnection } from '@/features/connection/useConnection'
import { outgoingContent, useChatDraftKey } from '@/features/sessions/outgoing'
import { newChatRequestEvents } from '@/features/shell/navigate'
import { whenReadyToAutoFocus } from '@/platform/autoFocus'
import { hasMouse } from '@/platform/mouse'
import type { AppMention } from '@/tarn/appChatReference'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { BaseChatComposer, type ChatComposerProps } from './BaseChatComposer'
import { projectIdUnlessContainer } from './chatScope'
import { clearImageModeOnSend, formatImageGenerationPrompt } from './imageMode'
import type { ChatSettings } from './useChatSettings'

interface NewChatComposerProps extends ChatComposerProps {
  /** "new" for a copy of the project to be made, or the path of one that exists. */
  copy?: string
  onPickProject: () => void
  newChatId: string
  /** The chat is on its way. */
  onSent: () => void
  /** It can be opened, and shows its message until the computer knows it. */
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
  const { chatScope, settings } = shared
  const { project } = chatScope
  const homeComposition = messageCompositionFor(useChatDraftKey())
  useFocusOnTyping(homeComposition, shared.focused)
  const newChatDraftKey = useChatDraftKey(newChatId)
  const { command } = useConnection()
  const onSend = async (text: string, attachments: readonly Attachment[], appMention?: AppMention) => {
    const { image, setImage } = settings
    const sent = outgoingContent.outbox.submitMessage({
      conversationId: newChatId,
      text: formatImageGenerationPrompt(text, image),
      attachments,
      ...(appMention && { appMention }),
      start: {
        projectId: projectIdUnlessContainer(project) ?? null,
        choice: startChoiceFrom(settings, copy),
      },
    })
    settings.clearPreparedChoice()
    onSent()
    await clearImageModeOnSend(sent, image, setImage)
  }
  return (
    <BaseChatComposer
      {...shared}
      onPickProject={onPickProject}
      composerProps={{
        onSend,
        onChatStarted() {
          // Nobody stops to write: what is said next belongs there.
          const chatComposition = messageCompositionFor(newChatDraftKey)
          if (hasMouse() && homeComposition.text) {
            chatComposition.setText(homeComposition.text)
            homeComposition.setText('')
          }
          chatComposition.setState({ keyboardRequest: { visible: true } })
          onOpen(newChatId)
        },
        sendsOffline: true,
        newChatTarget: [project.id, copy].join('\n'),
        uploads: composerUploads(command, newChatId, outgoingContent),
      }}
    />
  )
}

/** Beside a mouse, and again after "New". */
function useFocusOnTyping(composition: MessageComposition, focused: boolean): void {
  useEffect(() => {
    if (!focused) return
    const wait = () =>
      whenReadyToAutoFocus(() => composition.setState({ keyboardRequest: { visible: true } }))
    let stopWaiting = wait()
    const stopListening = newChatRequestEvents.subscribe(() => {
      stopWaiting()
      stopWaiting = wait()
    })
    return () => {
      stopWaiting()
      stopListening()
    }
  }, [focused, composition])
}

/** All that the composer shows: the computer would fill a gap from the project's last chat. */
function startChoiceFrom({ pick, model, access, plan }: ChatSettings, copy?: string) {
  return {
    ...pick,
    ...(model.accountId && { providerAccountId: model.accountId }),
    runtimeMode: access.mode,
    ...(copy && (copy === 'new' ? { workspaceMode: 'worktree' } : { worktreePath: copy })),
    ...(plan.on && { interactionMode: 'plan' }),
  }
}
