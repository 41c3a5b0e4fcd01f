// The agents on the computer that have marketplaces of plugins.
import type { Computer } from '../adapter/computer'
import { ACTIVE_PROVIDERS } from '../agentProviders'
import { type OrUnread, orUnread } from '../unread'
import { composerCapabilities } from './shapes'

const PROBE = { timeoutMs: 15_000, priority: 'background' } as const

/** What each agent answered, or is being asked. */
const answers = new WeakMap<Computer, Map<string, Promise<boolean>>>()

/** Each agent that is ready, and whether it has any. */
export async function pluginProviders(computer: Computer): Promise<[string, OrUnread<boolean>][]> {
  const candidates = readyProviders(computer)
  const known = answers.get(computer) ?? new Map<string, Promise<boolean>>()
  answers.set(computer, known)
  // One that comes back may be a newer version.
  for (const provider of known.keys()) if (!candidates.includes(provider)) known.delete(provider)
  return Promise.all(
    candidates.map(async (provider): Promise<[string, OrUnread<boolean>]> => {
      return [provider, await orUnread(canListPlugins(computer, provider, known))]
    }),
  )
}

async function canListPlugins(
  computer: Computer,
  provider: string,
  known: Map<string, Promise<boolean>>,
): Promise<boolean> {
  const asked =
    known.get(provider) ??
    computer
      .ask('provider.getComposerCapabilities', { provider }, composerCapabilities, PROBE)
      .then(({ supportsPluginDiscovery }) => supportsPluginDiscovery)
  known.set(provider, asked)
  try {
    return await asked
  } catch (failure) {
    // Kept, one bad moment would hide its plugins for as long as the app runs.
    if (known.get(provider) === asked) known.delete(provider)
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
