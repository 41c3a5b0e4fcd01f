// Queries and checks that several requests of the apps area share.
import type { ComputerClient } from '../adapter/computerClient'
import { returnFallbackIfRequestUnsupported, TarnRpcError } from '../link/requestErrors'
import { catchAsUnavailable, type OrUnavailable } from '../unavailableResponseParts'
import {
  connectorSetupShape,
  installedServicesShape,
  listPluginsResponseShape,
  type PluginListing,
  type ServicePluginsState,
} from './appResponseShapes'
import type { AppRef, SignInRedirectInfo } from './appsListingTypes'

/** For requests that the computer forwards to other servers, such as listings and sign-ins. */
export const SLOW_REQUEST_OPTIONS = { timeoutMs: 45_000 }

/** Checks a ref at runtime, because the screen that passed it may belong to another version of the app. */
export function refOf(unvalidatedRef: AppRef | null | undefined): AppRef {
  if (typeof unvalidatedRef?.kind !== 'string') throw new TarnRpcError('Unknown item')
  return unvalidatedRef
}

export function requirePluginId({ pluginId }: { pluginId: string }): string {
  const trimmedId = pluginId.trim()
  if (!trimmedId) throw new TarnRpcError('Plugin id is required.')
  return trimmedId
}

export interface WithOptionalProjectId {
  projectId?: string
}

/**
 * Returns the folder that decides which plugins and skills are available: the project's folder, or else that of the
 * first project. The result is empty if there are no projects.
 */
export async function discoveryCwd(
  computer: ComputerClient,
  { projectId }: WithOptionalProjectId,
): Promise<{ cwd?: string }> {
  // If the project was deleted, this fails, and the folder of the first project is used instead.
  const projectFolder = projectId ? await computer.cwd(projectId).catch(() => null) : null
  if (projectFolder) return { cwd: projectFolder }
  await computer.live.whenShellReady()
  for (const { kind, workspaceRoot } of computer.live.projects.values()) {
    if ((kind ?? 'project') === 'project') return { cwd: workspaceRoot }
  }
  return {}
}

/** Lists the plugins that a provider offers in this project, and whether each is installed. */
export async function fetchPluginListing(
  computer: ComputerClient,
  provider: string,
  project: WithOptionalProjectId,
): Promise<PluginListing> {
  const request = { provider, ...(await discoveryCwd(computer, project)) }
  return computer.query('provider.listPlugins', request, listPluginsResponseShape, SLOW_REQUEST_OPTIONS)
}

/**
 * Returns the installed services and their skills. Doesn't reject, because connectors and skills can be listed without
 * them.
 */
export function services(computer: ComputerClient): Promise<OrUnavailable<ServicePluginsState>> {
  const response = computer.query('server.listTarnServicePlugins', {}, installedServicesShape)
  return catchAsUnavailable(response.catch(returnFallbackIfRequestUnsupported({ installed: [], skills: [] })))
}

// ---- Connectors

export async function connectorSetup(computer: ComputerClient): Promise<SignInRedirectInfo> {
  const { redirectUrl } = await computer.query('server.getMcpConnectorSetup', {}, connectorSetupShape)
  // A redirect to localhost ends on the device that opens it. So it only works if the app runs on the computer itself.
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

/** The fields that identify a plugin's marketplace in a request. */
export function marketplaceOf({ marketplacePath, marketplaceName }: PluginRef) {
  return marketplacePath ? { marketplacePath } : { remoteMarketplaceName: marketplaceName }
}
