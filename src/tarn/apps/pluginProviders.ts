// The agents on the computer that have marketplaces of plugins.
import type { Computer } from '../adapter/computer'
import { ACTIVE_PROVIDERS } from '../agentProviders'
import { catchAsUnavailable, type OrUnavailable } from '../unavailableParts'
import { composerCapabilitiesShape } from './shapes'

const PROBE_OPTIONS = { timeoutMs: 15_000, priority: 'background' } as const

/** What each agent answered, or is being asked. */
const supportByComputer = new WeakMap<Computer, Map<string, Promise<boolean>>>()

/** Each agent that is ready, and whether it has any. */
export async function pluginProviders(computer: Computer): Promise<[string, OrUnavailable<boolean>][]> {
  const candidates = readyProviders(computer)
  const cached = supportByComputer.get(computer) ?? new Map<string, Promise<boolean>>()
  supportByComputer.set(computer, cached)
  // One that comes back may be a newer version.
  for (const provider of cached.keys()) if (!candidates.includes(provider)) cached.delete(provider)
  return Promise.all(
    candidates.map(async (provider): Promise<[string, OrUnavailable<boolean>]> => {
      return [provider, await catchAsUnavailable(canListPlugins(computer, provider, cached))]
    }),
  )
}

async function canListPlugins(
  computer: Computer,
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
    // Kept, one bad moment would hide its plugins for as long as the app runs.
    if (cached.get(provider) === pending) cached.delete(provider)
    throw failure
  }
}

/** All of them as long as the computer hasn't told how they are. */
function readyProviders({ live }: Computer): readonly string[] {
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
