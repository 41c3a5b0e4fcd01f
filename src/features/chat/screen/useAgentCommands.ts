// The commands that an agent itself knows.
import { useDeferredValue } from 'react'
import { useAnswer, useQuestion } from '@/features/connection/useRemote'
import type { ProviderCommand } from '@/tarn/adapter/agentRequests'

interface Agent {
  harness?: string
  accountId?: string
  projectId?: string
}

const providerName = (harness: string) => (harness === 'claude' ? 'claudeAgent' : harness)

const NONE: readonly ProviderCommand[] = []

export function useAgentCommands(
  { harness, accountId, projectId }: Agent,
  focused: boolean,
): readonly ProviderCommand[] {
  const agent = focused &&
    harness && {
      provider: providerName(harness),
      ...(accountId && accountId !== 'default' && { instanceId: accountId }),
      ...(projectId && { projectId }),
    }
  const { data } = useAnswer(useQuestion('provider.listCommands', agent || null))
  // The chat is still opening, and nobody has typed a slash yet.
  return useDeferredValue(data?.commands ?? NONE)
}
