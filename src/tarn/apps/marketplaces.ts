// Adds, upgrades and removes marketplaces, from which an agent gets its plugins.
import type { ComputerClient } from '../adapter/computerClient'
import { cannotCheckOutcome } from '../adapter/lostResponses'
import { TarnRpcError } from '../link/requestErrors'
import { type CheckOutcome, done, doneIf, type EmptyResponse } from '../link/validatedRequests'
import { discoveryCwd, fetchPluginListing, type WithOptionalProjectId } from './appQueries'

/** Used if a request names no provider. Codex has the most plugins. */
const DEFAULT_PROVIDER = 'codex'

export interface MarketplaceRequestParams extends WithOptionalProjectId {
  provider?: string
}

/**
 * Both texts are trimmed, and a blank refName becomes null: ' main ' is sent as 'main', '  ' as
 * null. A blank source throws at the call itself, before a promise exists or anything is sent.
 */
export function addMarketplace(
  computer: ComputerClient,
  { source, refName, ...target }: { source: string; refName?: string | null } & MarketplaceRequestParams,
): Promise<EmptyResponse> {
  const trimmedSource = requireText(source, 'Enter a marketplace URL or slug.')
  const request = { source: trimmedSource, refName: refName?.trim() || null, sparsePaths: null }
  return sendMarketplaceChange(computer, 'provider.addMarketplace', request, target, cannotCheckOutcome)
}

/**
 * Unlike removal, a missing or blank name is allowed here and is sent as null.
 */
export function upgradeMarketplace(
  computer: ComputerClient,
  { marketplaceName, ...target }: { marketplaceName?: string } & MarketplaceRequestParams,
): Promise<EmptyResponse> {
  const request = { marketplaceName: marketplaceName?.trim() || null }
  return sendMarketplaceChange(computer, 'provider.upgradeMarketplace', request, target, cannotCheckOutcome)
}

export function removeMarketplace(
  computer: ComputerClient,
  { marketplaceName, ...target }: { marketplaceName: string } & MarketplaceRequestParams,
): Promise<EmptyResponse> {
  const request = { marketplaceName: requireText(marketplaceName, 'Marketplace name is required.') }
  // Unlike the other two changes, removal has a check of its outcome: the name must be gone from a
  // new listing. The provider and project have to be those of the request, or another agent's
  // marketplaces would be searched.
  return sendMarketplaceChange(computer, 'provider.removeMarketplace', request, target, async () => {
    const { marketplaces } = await fetchPluginListing(computer, target.provider || DEFAULT_PROVIDER, target)
    return doneIf(!marketplaces.some(({ name }) => name === request.marketplaceName))
  })
}

function requireText(text: string, errorMessage: string): string {
  const trimmed = text.trim()
  if (!trimmed) throw new TarnRpcError(errorMessage)
  return trimmed
}

/**
 * The shared last step of the three changes. The folder is looked up before sending, so if that
 * fails, nothing has been changed. An empty provider counts as none, because || is used and not
 * ??.
 */
async function sendMarketplaceChange(
  computer: ComputerClient,
  tag: 'provider.addMarketplace' | 'provider.upgradeMarketplace' | 'provider.removeMarketplace',
  request: object,
  { provider, ...project }: MarketplaceRequestParams,
  checkOutcome: CheckOutcome<EmptyResponse>,
): Promise<EmptyResponse> {
  const cwd = await discoveryCwd(computer, project)
  return computer.sendOnce(
    tag,
    { provider: provider || DEFAULT_PROVIDER, ...request, ...cwd },
    done,
    checkOutcome,
  )
}
