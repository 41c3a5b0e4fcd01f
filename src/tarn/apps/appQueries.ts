// What several questions about apps begin with.
import type { Computer } from '../adapter/computer'
import { fallbackIfUnsupported, TarnRpcError } from '../link/failures'
import { catchAsUnavailable, type OrUnavailable } from '../unavailableParts'
import type { AppRef, ConnectorSetup } from './records'
import {
  connectorSetupShape,
  type PluginListing,
  pluginListingShape,
  type ServicePluginsState,
  servicePluginsStateShape,
} from './shapes'

/** Listing and signing in may take the computer so long: it asks others. */
export const SLOW_REQUEST_OPTIONS = { timeoutMs: 45_000 }

/** Of whatever a screen of another version hands over. */
export function refOf(ref: AppRef | null | undefined): AppRef {
  if (typeof ref?.kind !== 'string') throw new TarnRpcError('Unknown item')
  return ref
}

export function requirePluginId({ pluginId }: { pluginId: string }): string {
  const trimmedId = pluginId.trim()
  if (!trimmedId) throw new TarnRpcError('Plugin id is required.')
  return trimmedId
}

export interface ProjectParams {
  projectId?: string
}

/**
 * Plugins and skills depend on the folder: of the project, else of the first one. To be spread into a request; empty
 * when there is no project at all.
 */
export async function discoveryCwd(
  computer: Computer,
  { projectId }: ProjectParams,
): Promise<{ cwd?: string }> {
  // A project that is gone has no folder.
  const projectFolder = projectId ? await computer.cwd(projectId).catch(() => null) : null
  if (projectFolder) return { cwd: projectFolder }
  await computer.live.whenShellReady()
  for (const { kind, workspaceRoot } of computer.live.projects.values()) {
    if ((kind ?? 'project') === 'project') return { cwd: workspaceRoot }
  }
  return {}
}

/** What a provider offers there, and what of it is installed. */
export async function fetchPluginListing(
  computer: Computer,
  provider: string,
  project: ProjectParams,
): Promise<PluginListing> {
  const request = { provider, ...(await discoveryCwd(computer, project)) }
  return computer.query('provider.listPlugins', request, pluginListingShape, SLOW_REQUEST_OPTIONS)
}

/** Connectors and skills are listed without them, too. */
export function services(computer: Computer): Promise<OrUnavailable<ServicePluginsState>> {
  const response = computer.query('server.listTarnServicePlugins', {}, servicePluginsStateShape)
  return catchAsUnavailable(response.catch(fallbackIfUnsupported({ installed: [], skills: [] })))
}

// ---- Connectors

export async function connectorSetup(computer: Computer): Promise<ConnectorSetup> {
  const { redirectUrl } = await computer.query('server.getMcpConnectorSetup', {}, connectorSetupShape)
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
