// The slash commands of a chat: the phone's own, and those of its agent.
import { startTransition, useEffect, useState } from 'react'
import { mergeSlashCommands, type SlashCommand } from '@/features/composer/slash/slashCommands'
import { useConnection } from '@/features/connection/useConnection'
import { useLanguage } from '@/i18n'
import type { ProviderCommand } from '@/tarn/adapter/agentRequests'
import { openNewChat } from '../navigate'
import type { ChatModel } from './chatModel'
import { type ChatPlace, projectIdOf } from './chatPlaces'

export interface ChatCommandsOptions {
  place: ChatPlace
  model: ChatModel
  focused: boolean
  openModelSheet: () => void
  flipPlanFirst: () => void
}

const providerName = (harness: string) => (harness === 'claude' ? 'claudeAgent' : harness)

export function useChatCommands(options: ChatCommandsOptions) {
  const { place, model, focused, openModelSheet, flipPlanFirst } = options
  const { connected, command } = useConnection()
  const language = useLanguage()
  const { harness, accountId } = model
  const { sessionId } = place
  const projectId = projectIdOf(place.project)

  // The last list stays until the next chat's agent has answered.
  const [ofAgent, setOfAgent] = useState<readonly ProviderCommand[]>([])
  useEffect(() => {
    if (!connected || !focused || !harness) return
    let current = true
    command('provider.listCommands', {
      provider: providerName(harness),
      ...(accountId && accountId !== 'default' && { instanceId: accountId }),
      ...(projectId && { projectId }),
    }).then(
      ({ commands }) => {
        // The chat is still opening, and nobody has typed a slash yet.
        if (current) startTransition(() => setOfAgent(commands))
      },
      () => {},
    )
    return () => {
      current = false
    }
  }, [connected, focused, harness, accountId, projectId, command])

  const slashCommands: SlashCommand[] = mergeSlashCommands(ofAgent, language === 'zh')
  /** False for a command that goes to the agent as text. */
  const onSlashCommand = async (name: string): Promise<boolean> => {
    switch (name) {
      case 'compact':
        if (!sessionId) return false
        await command('provider.compactThread', { threadId: sessionId })
        return true
      case 'model':
        openModelSheet()
        return true
      case 'plan':
        flipPlanFirst()
        return true
      case 'clear':
        openNewChat()
        return true
      default:
        return false
    }
  }
  return { slashCommands, onSlashCommand }
}
