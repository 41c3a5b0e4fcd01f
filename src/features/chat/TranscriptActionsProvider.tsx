// Provides the actions that the rows of a transcript can apply to their chat, such as "Retry".
import { usePathname } from 'expo-router'
import { type ReactNode, use, useMemo } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { chatUrlPath } from '@/features/sessions/chatProject'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import {
  isTarnbotConversation,
  useOptionalWorkspace,
  WorkspaceContext,
} from '@/features/sessions/useWorkspace'
import { openConversation } from '@/features/shell/chatNavigation'
import { blockPressesBriefly } from '@/features/transcript/list/PressBlocker'
import { type TranscriptActions, TranscriptActionsContext } from '@/features/transcript/transcriptActions'
import type { RunCommand } from '@/tarn/methods/command'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { useStableCallback } from '@/ui/useStableCallback'

/**
 * Builds one object of actions for a chat and hands it to the rows through context. Most actions
 * become a command to the computer that names the conversation. Forking also navigates, and
 * stopping goes through the workspace if there is one. What the actions need from React comes in
 * as callbacks, so `createTranscriptActions` itself uses no hooks and can be called outside a
 * component.
 */
interface TranscriptActionsProviderProps {
  conversationId: string
  children: ReactNode
}

export function TranscriptActionsProvider({ conversationId, children }: TranscriptActionsProviderProps) {
  const { command, catalog } = useConnection()
  const workspace = useOptionalWorkspace()
  const path = usePathname()
  // Has to keep its identity, since the memo below depends on it: a change of the catalog or the
  // path must not produce a new actions object.
  const openFork = useStableCallback((projectId: string | undefined, sessionId: string) =>
    openConversation(chatUrlPath(catalog, sessionId, { projectId }), path),
  )
  // Only the function is taken, so a new workspace object with the same `stop` leaves the memo
  // untouched.
  const stopInWorkspace = workspace?.stop
  const store = use(WorkspaceContext)
  // Looks up the turn when an action calls it, not during render, so a turn that arrived since
  // then counts. Gives undefined without a store or without turns.
  const lastShownTurnId = useStableCallback(() => store?.turns(conversationId).turns.at(-1)?.id)
  // Memoized, because every row reads this object: a new one would re-render the entire transcript.
  const actions = useMemo(
    () =>
      createTranscriptActions(conversationId, command, { openFork, lastShownTurnId, stop: stopInWorkspace }),
    [conversationId, command, openFork, lastShownTurnId, stopInWorkspace],
  )
  return <TranscriptActionsContext value={actions}>{children}</TranscriptActionsContext>
}

interface TranscriptActionsOptions {
  openFork: (projectId: string | undefined, sessionId: string) => void
  /** Returns the id of the last turn on the screen. */
  lastShownTurnId: () => string | undefined
  /**
   * Stops the chat, and marks it as stopping right away. Without this function, only the command is sent to the
   * computer.
   */
  stop?: (conversationId: string) => Promise<void>
}

/**
 * A failed command rejects the promise of its action, so handling the error is up to the caller.
 * Most actions drop the command's answer; `delivery` and `connectPlugin` return it.
 */
export function createTranscriptActions(
  conversationId: string,
  command: RunCommand,
  { openFork, lastShownTurnId, stop }: TranscriptActionsOptions,
): TranscriptActions {
  // Without a message id the field is left out of the command altogether, instead of being sent as
  // undefined.
  const fork = async (throughMessageId?: string) => {
    // Has to be called before the command is awaited, while the user is still on the page where
    // they tapped. If they have left by the time the answer comes, the fork doesn't pull them
    // away.
    const ifStillHere = guardNavigation()
    const { projectId, sessionId } = await command('session.fork', {
      conversationId,
      ...(throughMessageId && { throughMessageId }),
    })
    if (sessionId) ifStillHere(() => openFork(projectId, sessionId))
  }
  // For a Tarnbot conversation the key itself is missing, so whoever reads the actions can tell
  // from its absence that forking isn't offered.
  return {
    ...(!isTarnbotConversation(conversationId) && { fork }),
    async stopTask(taskId) {
      await command('session.stopTask', { conversationId, taskId })
    },
    async retry(turnId, how) {
      blockPressesBriefly()
      // Comes before the command, so that queued messages are already held when the retried turn
      // starts.
      outgoingMessageManager.queue.holdMessagesUntilTurnEnd(conversationId)
      await command('session.retry', { conversationId, turnId, lastShown: lastShownTurnId(), how })
    },
    // A caller that gives no `seenText` sends the new text in both fields.
    async editAndResend(messageId, text, seenText = text) {
      blockPressesBriefly()
      await command('session.editAndResend', { conversationId, messageId, text, seenText })
    },
    // Uses the same command as `retry`, but names a message instead of a turn and leaves the queue
    // alone.
    async resendAsNewMessage(messageId) {
      await command('session.retry', { conversationId, messageId, how: 'resend' })
    },
    delivery: () => command('session.delivery', { conversationId }),
    async stop() {
      // One way or the other: the workspace's `stop` replaces the command here, it isn't sent in
      // addition.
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
