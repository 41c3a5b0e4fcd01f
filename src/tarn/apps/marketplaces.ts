// Where an agent finds its plugins: sources are added, brought up to date and taken away.
import type { Computer } from '../adapter/computer'
import { leavesNoTrace } from '../adapter/untilKnown'
import { type Done, done, doneIf, type Look } from '../link/ask'
import { TarnRpcError } from '../link/failures'
import { discoveryCwd, type InProject, pluginsFor } from './lookups'

/** It has the most plugins, and is meant where none is named. */
const DEFAULT_PROVIDER = 'codex'

export interface OfProvider extends InProject {
  provider?: string
}

export function addMarketplace(
  computer: Computer,
  { source, refName, ...where }: { source: string; refName?: string | null } & OfProvider,
): Promise<Done> {
  const named = needed(source, 'Enter a marketplace URL or slug.')
  const request = { source: named, refName: refName?.trim() || null, sparsePaths: null }
  return change(computer, 'provider.addMarketplace', request, where, leavesNoTrace)
}

export function upgradeMarketplace(
  computer: Computer,
  { marketplaceName, ...where }: { marketplaceName?: string } & OfProvider,
): Promise<Done> {
  const request = { marketplaceName: marketplaceName?.trim() || null }
  return change(computer, 'provider.upgradeMarketplace', request, where, leavesNoTrace)
}

export function removeMarketplace(
  computer: Computer,
  { marketplaceName, ...where }: { marketplaceName: string } & OfProvider,
): Promise<Done> {
  const request = { marketplaceName: needed(marketplaceName, 'Marketplace name is required.') }
  return change(computer, 'provider.removeMarketplace', request, where, async () => {
    const { marketplaces } = await pluginsFor(computer, where.provider || DEFAULT_PROVIDER, where)
    return doneIf(!marketplaces.some(({ name }) => name === request.marketplaceName))
  })
}

function needed(text: string, otherwise: string): string {
  const given = text.trim()
  if (!given) throw new TarnRpcError(otherwise)
  return given
}

async function change(
  computer: Computer,
  tag: 'provider.addMarketplace' | 'provider.upgradeMarketplace' | 'provider.removeMarketplace',
  request: object,
  { provider, ...place }: OfProvider,
  look: Look<Done>,
): Promise<Done> {
  const cwd = await discoveryCwd(computer, place)
  return computer.set(tag, { provider: provider || DEFAULT_PROVIDER, ...request, ...cwd }, done, look)
}
