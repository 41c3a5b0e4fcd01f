// Lends the rows of a chat's transcript what they can do to it.
import { usePathname } from 'expo-router'
import { type ReactNode, use, useMemo } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { chatAddress } from '@/features/sessions/chatPlace'
import {
  isTarnbotConversation,
  useOptionalWorkspace,
  WorkspaceContext,
} from '@/features/sessions/useWorkspace'
import { openConversation } from '@/features/shell/navigate'
import { holdPresses } from '@/features/transcript/list/Settling'
import { type TranscriptActions, TranscriptActionsContext } from '@/features/transcript/transcriptActions'
import type { Command } from '@/tarn/methods/vocabulary'
import { fromHere } from '@/ui/navigation/fromHere'
import { useStableCallback } from '@/ui/useStableCallback'

interface Props {
  conversationId: string
  children: ReactNode
}

export function TranscriptActionsProvider({ conversationId, children }: Props) {
  const { command, catalog } = useConnection()
  const workspace = useOptionalWorkspace()
  const path = usePathname()
  const openFork = useStableCallback((projectId: string | undefined, sessionId: string) =>
    openConversation(chatAddress(catalog, sessionId, { projectId }), path),
  )
  const stopInWorkspace = workspace?.stop
  const store = use(WorkspaceContext)
  const lastShown = useStableCallback(() => store?.turns(conversationId).turns.at(-1)?.id)
  // Every row reads this record: a new one would draw the whole transcript again.
  const actions = useMemo(
    () => actionsOn(conversationId, command, { openFork, lastShown, stop: stopInWorkspace }),
    [conversationId, command, openFork, lastShown, stopInWorkspace],
  )
  return <TranscriptActionsContext value={actions}>{children}</TranscriptActionsContext>
}

interface Surroundings {
  openFork: (projectId: string | undefined, sessionId: string) => void
  /** The id of the last turn that the user sees. */
  lastShown: () => string | undefined
  /** Also shows at once that the work ends; without it, only the computer is told. */
  stop?: (conversationId: string) => Promise<void>
}

export function actionsOn(
  conversationId: string,
  command: Command,
  { openFork, lastShown, stop }: Surroundings,
): TranscriptActions {
  const fork = async (throughMessageId?: string) => {
    const goOn = fromHere()
    const { projectId, sessionId } = await command('session.fork', {
      conversationId,
      ...(throughMessageId && { throughMessageId }),
    })
    if (sessionId) goOn(() => openFork(projectId, sessionId))
  }
  return {
    ...(!isTarnbotConversation(conversationId) && { fork }),
    async stopTask(taskId) {
      await command('session.stopTask', { conversationId, taskId })
    },
    async retry(turnId, how) {
      holdPresses()
      await command('session.retry', { conversationId, turnId, lastShown: lastShown(), how })
    },
    async editAndResend(messageId, text) {
      holdPresses()
      await command('session.editAndResend', { conversationId, messageId, text })
    },
    delivery: () => command('session.delivery', { conversationId }),
    async stop() {
      if (stop) await stop(conversationId)
      else await command('session.cancel', { conversationId })
    },
    connectPlugin: ref => command('apps.connect', { ref }),
    async sendFollowUp(text) {
      await command('conversation.send', { conversationId, text })
    },
    async dismissPluginSuggestion(pluginId, dismissed) {
      await command('apps.dismissSuggestion', { pluginId, dismissed })
    },
  }
}
