// The composer of a chat that has not started. The phone gives the chat its id, so that files can go up before the
// computer knows of it.
import { useEffect } from 'react'
import type { Composition } from '@/features/composer/composition'
import { compositionFor } from '@/features/composer/useComposition'
import { useConnection } from '@/features/connection/useConnection'
import { outgoing, useDraftKey } from '@/features/sessions/outgoing'
import { newChatAgain } from '@/features/shell/navigate'
import { whenAboutToType } from '@/platform/freeFocus'
import { hasMouse } from '@/platform/mouse'
import type { AppMention } from '@/tarn/appChatReference'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { type ChatComposerProps, ComposerStack } from './ComposerStack'
import { projectIdOf } from './chatPlaces'
import type { ChatSettings } from './chatSettings'
import { asImageRequest, spendImageMode } from './imageMode'

interface NewChatComposerProps extends ChatComposerProps {
  /** "new" for a copy of the project to be made, or the path of one that exists. */
  copy?: string
  onPickProject: () => void
  nextId: string
  /** The chat is on its way. */
  onSent: () => void
  /** It can be opened, and shows its message until the computer knows it. */
  onOpen: (chatId: string) => void
}

export function NewChatComposer({
  copy,
  onPickProject,
  nextId,
  onSent,
  onOpen,
  ...shared
}: NewChatComposerProps) {
  const { place, settings } = shared
  const { project } = place
  const home = compositionFor(useDraftKey())
  useTypesFromStart(home, shared.focused)
  const draftOfChat = useDraftKey(nextId)
  const { command } = useConnection()
  const onSend = async (text: string, attachments: readonly Attachment[], appMention?: AppMention) => {
    const { image, setImage } = settings
    const sent = outgoing.outbox.submitMessage({
      conversationId: nextId,
      text: asImageRequest(text, image),
      attachments,
      ...(appMention && { appMention }),
      start: {
        projectId: projectIdOf(project) ?? null,
        choice: startChoice(settings, copy),
      },
    })
    settings.spend()
    onSent()
    await spendImageMode(sent, image, setImage)
  }
  return (
    <ComposerStack
      {...shared}
      onPickProject={onPickProject}
      way={{
        onSend,
        onBegun() {
          // Nobody stops to write: what is said next belongs there.
          const begun = compositionFor(draftOfChat)
          if (hasMouse() && home.text) {
            begun.write(home.text)
            home.write('')
          }
          begun.change({ keyboard: { wanted: true } })
          onOpen(nextId)
        },
        sendsOffline: true,
        startsIn: [project.id, copy].join('\n'),
        uploads: composerUploads(command, nextId, outgoing),
      }}
    />
  )
}

/** Beside a mouse, and again after "New". */
function useTypesFromStart(home: Composition, focused: boolean): void {
  useEffect(() => {
    if (!focused) return
    const wait = () => whenAboutToType(() => home.change({ keyboard: { wanted: true } }))
    let stopWaiting = wait()
    const stopListening = newChatAgain.subscribe(() => {
      stopWaiting()
      stopWaiting = wait()
    })
    return () => {
      stopWaiting()
      stopListening()
    }
  }, [focused, home])
}

/** All that the composer shows: the computer would fill a gap from the project's last chat. */
function startChoice({ pick, model, access, plan }: ChatSettings, copy?: string) {
  return {
    ...pick,
    ...(model.accountId && { providerAccountId: model.accountId }),
    runtimeMode: access.mode,
    ...(copy && (copy === 'new' ? { workspaceMode: 'worktree' } : { worktreePath: copy })),
    ...(plan.on && { interactionMode: 'plan' }),
  }
}
