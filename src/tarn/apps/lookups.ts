// What several questions about apps begin with.
import type { Computer } from '../adapter/computer'
import { ifUnsupported, TarnRpcError } from '../link/failures'
import { type OrUnread, orUnread } from '../unread'
import type { AppRef, ConnectorSetup } from './records'
import {
  mcpConnectorSetup,
  type PluginListing,
  pluginListing,
  type ServicePluginsState,
  servicePlugins,
} from './shapes'

/** Listing and signing in may take the computer so long: it asks others. */
export const SLOW = { timeoutMs: 45_000 }

/** Of whatever a screen of another version hands over. */
export function refOf(ref: AppRef | null | undefined): AppRef {
  if (typeof ref?.kind !== 'string') throw new TarnRpcError('Unknown item')
  return ref
}

export function pluginIdOf({ pluginId }: { pluginId: string }): string {
  const named = pluginId.trim()
  if (!named) throw new TarnRpcError('Plugin id is required.')
  return named
}

export interface InProject {
  projectId?: string
}

/**
 * Plugins and skills depend on the folder: of the project, else of the first one. To be spread into a request; empty
 * when there is no project at all.
 */
export async function discoveryCwd(computer: Computer, { projectId }: InProject): Promise<{ cwd?: string }> {
  // A project that is gone has no folder.
  const own = projectId ? await computer.cwd(projectId).catch(() => null) : null
  if (own) return { cwd: own }
  await computer.live.whenShellReady()
  for (const { kind, workspaceRoot } of computer.live.projects.values()) {
    if ((kind ?? 'project') === 'project') return { cwd: workspaceRoot }
  }
  return {}
}

/** What a provider offers there, and what of it is installed. */
export async function pluginsFor(
  computer: Computer,
  provider: string,
  place: InProject,
): Promise<PluginListing> {
  const request = { provider, ...(await discoveryCwd(computer, place)) }
  return computer.ask('provider.listPlugins', request, pluginListing, SLOW)
}

/** Connectors and skills are listed without them, too. */
export function services(computer: Computer): Promise<OrUnread<ServicePluginsState>> {
  const asked = computer.ask('server.listTarnServicePlugins', {}, servicePlugins)
  return orUnread(asked.catch(ifUnsupported({ installed: [], skills: [] })))
}

// ---- Connectors

export async function connectorSetup(computer: Computer): Promise<ConnectorSetup> {
  const { redirectUrl } = await computer.ask('server.getMcpConnectorSetup', {}, mcpConnectorSetup)
  // The browser of a phone that isn't the computer itself ends at an address of its own.
  const signInReachable = !isLoopback(redirectUrl) || isLoopback(computer.credentials.origin)
  return { redirectUrl, signInReachable }
}

function isLoopback(address: string): boolean {
  try {
    return /^(?:localhost|127\.|\[?::1\]?$)/.test(new URL(address).hostname)
  } catch {
    return false
  }
}

// ---- Plugins

type PluginRef = Extract<AppRef, { kind: 'plugin' }>

/** How a request names the marketplace of a plugin. */
export function marketplaceOf({ marketplacePath, marketplaceName }: PluginRef) {
  return marketplacePath ? { marketplacePath } : { remoteMarketplaceName: marketplaceName }
}
