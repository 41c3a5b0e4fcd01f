// The slash commands that an agent itself provides.
import { useDeferredValue } from 'react'
import { useCachedQuery, useQueryResult } from '@/features/connection/useRemote'
import type { ProviderCommand } from '@/tarn/adapter/slashCommandsAndVisuals'

interface AgentCommandsOptions {
  harness?: string
  accountId?: string
  projectId?: string
}

const providerName = (harness: string) => (harness === 'claude' ? 'claudeAgent' : harness)

const NO_COMMANDS: readonly ProviderCommand[] = []

export function useAgentCommands(
  { harness, accountId, projectId }: AgentCommandsOptions,
  focused: boolean,
): readonly ProviderCommand[] {
  const agent = focused &&
    harness && {
      provider: providerName(harness),
      ...(accountId && accountId !== 'default' && { instanceId: accountId }),
      ...(projectId && { projectId }),
    }
  const { data } = useQueryResult(useCachedQuery('provider.listCommands', agent || null))
  // Deferred, because the chat is still opening and the user hasn't typed a slash yet.
  return useDeferredValue(data?.commands ?? NO_COMMANDS)
}
