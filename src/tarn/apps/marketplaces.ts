// Where an agent finds its plugins: sources are added, brought up to date and taken away.
import type { Computer } from '../adapter/computer'
import type { Done } from '../link/ask'
import { TarnRpcError } from '../link/failures'
import { discoveryCwd, type InProject, SLOW } from './lookups'

/** Codex has the most plugins; it is meant where none is named. */
export interface OfProvider extends InProject {
  provider?: string
}

export function addMarketplace(
  computer: Computer,
  { source, refName, ...where }: { source: string; refName?: string | null } & OfProvider,
): Promise<Done> {
  const named = needed(source, 'Enter a marketplace URL or slug.')
  const request = { source: named, refName: refName?.trim() || null, sparsePaths: null }
  return tell(computer, 'provider.addMarketplace', request, where)
}

export function upgradeMarketplace(
  computer: Computer,
  { marketplaceName, ...where }: { marketplaceName?: string } & OfProvider,
): Promise<Done> {
  const request = { marketplaceName: marketplaceName?.trim() || null }
  return tell(computer, 'provider.upgradeMarketplace', request, where)
}

export function removeMarketplace(
  computer: Computer,
  { marketplaceName, ...where }: { marketplaceName: string } & OfProvider,
): Promise<Done> {
  const request = { marketplaceName: needed(marketplaceName, 'Marketplace name is required.') }
  return tell(computer, 'provider.removeMarketplace', request, where)
}

function needed(text: string, otherwise: string): string {
  const given = text.trim()
  if (!given) throw new TarnRpcError(otherwise)
  return given
}

async function tell(
  computer: Computer,
  tag: string,
  request: object,
  { provider, ...place }: OfProvider,
): Promise<Done> {
  const cwd = await discoveryCwd(computer, place)
  return computer.tell(tag, { provider: provider || 'codex', ...request, ...cwd }, SLOW)
}
