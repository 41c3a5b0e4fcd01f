// Lends the rows of a chat's transcript what they can do to it.
import { usePathname } from 'expo-router'
import { type ReactNode, useMemo } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { useOptionalWorkspace } from '@/features/sessions/useWorkspace'
import type { Command } from '@/tarn/methods/vocabulary'
import { useStableCallback } from '@/ui/useStableCallback'
import { chatHref, openConversation } from './navigate'
import { type TranscriptActions, TranscriptActionsContext } from './transcriptActions'

interface Props {
  conversationId: string
  children: ReactNode
}

export function TranscriptActionsProvider({ conversationId, children }: Props) {
  const { command } = useConnection()
  const workspace = useOptionalWorkspace()
  const path = usePathname()
  const openFork = useStableCallback((projectId: string | undefined, sessionId: string) =>
    openConversation(chatHref(projectId || NO_PROJECT_ID, sessionId), path),
  )
  const stopInWorkspace = workspace?.stop
  // Every row reads this record: a new one would draw the whole transcript again.
  const actions = useMemo(
    () => actionsOn(conversationId, command, { openFork, stop: stopInWorkspace }),
    [conversationId, command, openFork, stopInWorkspace],
  )
  return <TranscriptActionsContext value={actions}>{children}</TranscriptActionsContext>
}

interface Surroundings {
  openFork: (projectId: string | undefined, sessionId: string) => void
  /** Also shows at once that the work ends; without it, only the computer is told. */
  stop?: (conversationId: string) => Promise<void>
}

export function actionsOn(
  conversationId: string,
  command: Command,
  { openFork, stop }: Surroundings,
): TranscriptActions {
  return {
    async stopTask(taskId) {
      await command('session.stopTask', { conversationId, taskId })
    },
    async retry(_turnId, how) {
      await command('session.retry', { conversationId, how })
    },
    async editAndResend(messageId, text) {
      await command('session.editAndResend', { conversationId, messageId, text })
    },
    delivery: () => command('session.delivery', { conversationId }),
    async stop() {
      if (stop) await stop(conversationId)
      else await command('session.cancel', { conversationId })
    },
    async fork(throughMessageId) {
      const { projectId, sessionId } = await command('session.fork', {
        conversationId,
        ...(throughMessageId && { throughMessageId }),
      })
      if (sessionId) openFork(projectId, sessionId)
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
