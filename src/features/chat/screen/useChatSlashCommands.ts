// The slash commands of a chat: those of the app, and those of its agent.
import { mergeSlashCommands, type SlashCommand } from '@/features/composer/slash/slashCommands'
import { useConnection } from '@/features/connection/useConnection'
import { openNewChat } from '@/features/shell/chatNavigation'
import { useLanguage } from '@/i18n'
import type { NavigateIfStillOnPage } from '@/ui/navigation/navigateIfStillOnPage'
import type { DisplayedAgentAndModel } from './chatAgentModel'
import { type ProjectAndChat, projectIdUnlessPlaceholder } from './projectAndChat'
import { useAgentCommands } from './useAgentCommands'

/**
 * The hook keeps no state of its own. The model sheet and the plan switch belong to the caller,
 * which is why they arrive as callbacks.
 */
interface ChatSlashCommandsOptions {
  projectAndChat: ProjectAndChat
  model: DisplayedAgentAndModel
  focused: boolean
  openModelSheet: () => void
  togglePlanFirst: () => void
}

/**
 * Listing and running are separate: `slashCommands` is what can be offered, while `onSlashCommand`
 * knows just four names. Commands that come from the agent therefore reach the default case unless
 * they share one of those names.
 */
export function useChatSlashCommands(options: ChatSlashCommandsOptions) {
  const { projectAndChat, model, focused, openModelSheet, togglePlanFirst } = options
  const { command } = useConnection()
  const language = useLanguage()
  const { harness, accountId } = model
  const { sessionId } = projectAndChat
  const projectId = projectIdUnlessPlaceholder(projectAndChat.project)

  // The agent's commands depend on its harness, account and project, so a change of any of these
  // changes the query.
  const agentCommands = useAgentCommands({ harness, accountId, projectId }, focused)
  const slashCommands: SlashCommand[] = mergeSlashCommands(agentCommands, language)
  /** Returns false for a command that is sent to the agent as text. */
  const onSlashCommand = (name: string, ifStillHere: NavigateIfStillOnPage): Promise<object> | boolean => {
    switch (name) {
      case 'compact':
        if (!sessionId) return false
        // The promise is returned without being awaited, so its result or failure reaches the
        // caller. The other handled commands return true at once.
        return command('provider.compactThread', { threadId: sessionId })
      case 'model':
        openModelSheet()
        return true
      case 'plan':
        togglePlanFirst()
        return true
      case 'clear':
        // Passing the function instead of calling it lets `ifStillHere` decide about the
        // navigation.
        ifStillHere(openNewChat)
        return true
      default:
        return false
    }
  }
  return { slashCommands, onSlashCommand }
}
