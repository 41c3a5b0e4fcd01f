// Slash commands in the chat with a Tarnbot: those of the app and those of the agent.
import { useRouter } from 'expo-router'
import { useAgentCommands } from '@/features/chat/screen/useAgentCommands'
import { mergeSlashCommands } from '@/features/composer/slash/slashCommands'
import { useConnection, useTarnbotTools } from '@/features/connection/useConnection'
import { tarnbotConversationId } from '@/features/sessions/useWorkspace'
import { useLanguage } from '@/i18n'
import type { Tarnbot } from '@/tarn/adapter/workspaceCatalog'
import type { NavigateIfStillOnPage } from '@/ui/navigation/navigateIfStillOnPage'

/**
 * Merges the agent's commands with the app's own into one list and handles the command that the
 * user picks. The list and onSlashCommand read the same appCommands array, so a command is offered
 * and handled under the same condition. The result of onSlashCommand tells the caller what
 * happened: a promise for compact, true once model was handed to the router callback.
 */
export function useTarnbotSlashCommands({ id: tarnbotId, harness }: Tarnbot, focused: boolean) {
  const { command } = useConnection()
  const router = useRouter()
  const hasTools = useTarnbotTools()
  const language = useLanguage()
  const agentCommands = useAgentCommands({ harness, projectId: tarnbotId }, focused)
  // Without tools, model is missing here, so onSlashCommand returns false for it as for a name
  // that the app doesn't know.
  const appCommands = ['compact', ...(hasTools ? ['model'] : [])]
  return {
    slashCommands: mergeSlashCommands(agentCommands, language, appCommands),
    /** Returns false if the agent should receive the command as text. */
    onSlashCommand(name: string, ifStillHere: NavigateIfStillOnPage): Promise<object> | boolean {
      if (!appCommands.includes(name)) return false
      if (name === 'compact')
        return command('provider.compactThread', { threadId: tarnbotConversationId(tarnbotId) })
      ifStillHere(() =>
        router.push({ pathname: '/tarnbot-profile/[tarnbotId]/model', params: { tarnbotId } }),
      )
      return true
    },
  }
}
