// Finds out which agents on the computer have plugin marketplaces.
import type { ComputerClient } from '../adapter/computerClient'
import { ACTIVE_PROVIDERS } from '../agentProviders'
import { catchAsUnavailable, type OrUnavailable } from '../unavailableResponseParts'
import { composerCapabilitiesShape } from './appResponseShapes'

const PROBE_OPTIONS = { timeoutMs: 15_000, priority: 'background' } as const

/**
 * Whether each agent of a computer can list plugins. Contains promises, so that simultaneous calls share one request.
 */
const supportByComputer = new WeakMap<ComputerClient, Map<string, Promise<boolean>>>()

/** Returns the agents that are ready, and whether each of them can list plugins. */
export async function pluginProviders(
  computer: ComputerClient,
): Promise<[provider: string, canListPlugins: OrUnavailable<boolean>][]> {
  const candidates = readyProviders(computer)
  const cached = supportByComputer.get(computer) ?? new Map<string, Promise<boolean>>()
  supportByComputer.set(computer, cached)
  // Delete the results for agents that aren't ready. An agent may support plugins when it is ready again, for example
  // after an update.
  for (const provider of cached.keys()) if (!candidates.includes(provider)) cached.delete(provider)
  return Promise.all(
    candidates.map(async (provider): Promise<[string, OrUnavailable<boolean>]> => {
      return [provider, await catchAsUnavailable(canListPlugins(computer, provider, cached))]
    }),
  )
}

async function canListPlugins(
  computer: ComputerClient,
  provider: string,
  cached: Map<string, Promise<boolean>>,
): Promise<boolean> {
  const pending =
    cached.get(provider) ??
    computer
      .query('provider.getComposerCapabilities', { provider }, composerCapabilitiesShape, PROBE_OPTIONS)
      .then(({ supportsPluginDiscovery }) => supportsPluginDiscovery)
  cached.set(provider, pending)
  try {
    return await pending
  } catch (failure) {
    // Don't cache a failure. It would hide the agent's plugins until the app is restarted.
    if (cached.get(provider) === pending) cached.delete(provider)
    throw failure
  }
}

/** Returns the agents that are ready, or all agents until the computer has sent their statuses. */
function readyProviders({ live }: ComputerClient): readonly string[] {
  const statuses = live.providerStatuses
  if (!statuses) return ACTIVE_PROVIDERS
  return ACTIVE_PROVIDERS.filter(provider =>
    statuses.some(
      status =>
        status.provider === provider &&
        status.enabled !== false &&
        (status.readiness ? status.readiness.state === 'ready' : status.available === true),
    ),
  )
}
