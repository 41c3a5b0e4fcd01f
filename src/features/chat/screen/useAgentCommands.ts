// The commands that an agent itself knows.
import { startTransition, useEffect, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import type { ProviderCommand } from '@/tarn/adapter/agentRequests'

interface Agent {
  harness?: string
  accountId?: string
  projectId?: string
}

const providerName = (harness: string) => (harness === 'claude' ? 'claudeAgent' : harness)

/** The last list stays until the next chat's agent has answered. */
export function useAgentCommands(
  { harness, accountId, projectId }: Agent,
  focused: boolean,
): readonly ProviderCommand[] {
  const { connected, command } = useConnection()
  const [known, setKnown] = useState<readonly ProviderCommand[]>([])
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
        if (current) startTransition(() => setKnown(commands))
      },
      () => {},
    )
    return () => {
      current = false
    }
  }, [connected, focused, harness, accountId, projectId, command])
  return known
}
