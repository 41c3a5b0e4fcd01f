// The slash commands of a chat: the phone's own, and those of its agent.
import { mergeSlashCommands, type SlashCommand } from '@/features/composer/slash/slashCommands'
import { useConnection } from '@/features/connection/useConnection'
import { openNewChat } from '@/features/shell/navigate'
import { useLanguage } from '@/i18n'
import type { GoOn } from '@/ui/navigation/fromHere'
import type { ChatModel } from './chatModel'
import { type ChatPlace, projectIdOf } from './chatPlaces'
import { useAgentCommands } from './useAgentCommands'

/**
 * `focused` and `model` decide which agent commands are fetched, `place` decides whether `compact`
 * can run, and the two callbacks carry out `model` and `plan`, whose state lives with the caller.
 */
interface ChatCommandsOptions {
  place: ChatPlace
  model: ChatModel
  focused: boolean
  openModelSheet: () => void
  flipPlanFirst: () => void
}

/**
 * The caller lists `slashCommands` and passes a chosen name to `onSlashCommand`. A new name needs
 * its own case there, or it is treated as text.
 */
export function useChatCommands(options: ChatCommandsOptions) {
  const { place, model, focused, openModelSheet, flipPlanFirst } = options
  const { command } = useConnection()
  const language = useLanguage()
  const { harness, accountId } = model
  const { sessionId } = place
  const projectId = projectIdOf(place.project)

  // An unfocused chat passes null as the query input here, and the resulting list is deferred, so
  // a render can still show the previous one.
  const ofAgent = useAgentCommands({ harness, accountId, projectId }, focused)
  const slashCommands: SlashCommand[] = mergeSlashCommands(ofAgent, language)
  /** False for a command that goes to the agent as text. */
  const onSlashCommand = (name: string, goOn: GoOn): Promise<object> | boolean => {
    switch (name) {
      case 'compact':
        // A chat that hasn't started has no thread to compact.
        if (!sessionId) return false
        return command('provider.compactThread', { threadId: sessionId })
      case 'model':
        openModelSheet()
        return true
      case 'plan':
        flipPlanFirst()
        return true
      case 'clear':
        // `openNewChat` is handed over uncalled, which leaves the navigation to `goOn`.
        goOn(openNewChat)
        return true
      default:
        return false
    }
  }
  return { slashCommands, onSlashCommand }
}
