// The agents installed on the computer, one status each, and switching them on and off.
import type { Computer } from '../adapter/computer'
import { ACTIVE_PROVIDERS } from '../agentProviders'
import { LINK_TEXTS, TarnRpcError } from '../link/failures'
import { readProviderStatuses } from '../live/providerStatuses'
import type { ProviderStatus } from '../live/records'

export interface ProviderList {
  /** In the order of the phone's lists. */
  providers: ProviderStatus[]
}

export async function providerList(computer: Computer, refresh: boolean): Promise<ProviderList> {
  const statuses = await (refresh ? refreshed(computer) : known(computer))
  const providers = ACTIVE_PROVIDERS.flatMap(provider => {
    return statusToShow(statuses.filter(status => status.provider === provider)) ?? []
  })
  return { providers }
}

function statusToShow(statuses: readonly ProviderStatus[]): ProviderStatus | undefined {
  const ready = statuses.filter(isReady)
  return ready.find(isDefault) ?? ready[0] ?? statuses.find(isDefault) ?? statuses[0]
}

const isDefault = ({ provider, instanceId }: ProviderStatus) => instanceId === provider

/** Signed in is ready enough here: the list tells of agents, not of who can take a message right now. */
function isReady({ enabled, readiness, available, authStatus }: ProviderStatus): boolean {
  if (enabled === false) return false
  return readiness?.state === 'ready' || (available === true && authStatus === 'authenticated')
}

async function refreshed({ link, live }: Computer): Promise<ProviderStatus[]> {
  const statuses = statusesIn(await link.request('server.refreshProviders', {}, 60_000))
  live.setProviderStatuses(statuses)
  return statuses
}

async function known({ link, live }: Computer): Promise<ProviderStatus[]> {
  if (live.providerStatuses?.length) return live.providerStatuses
  try {
    const payload = { refreshStale: false }
    const statuses = statusesIn(await link.request('provider.getCatalogSnapshot', payload, 10_000))
    live.setProviderStatuses(statuses)
    return statuses
  } catch {
    // Older computers have no catalog.
    const statuses = statusesIn(await link.request('server.getConfig', {}))
    if (statuses.length > 0) live.setProviderStatuses(statuses)
    return statuses
  }
}

/** A reply without a list must not clear the agents that are shown. */
function statusesIn(reply: unknown): ProviderStatus[] {
  const statuses = readProviderStatuses(reply)
  if (!statuses) throw new TarnRpcError(LINK_TEXTS.refused)
  return statuses
}

export async function setProviderEnabled(
  computer: Computer,
  provider: string,
  enabled: boolean,
): Promise<ProviderList> {
  await computer.link.request('server.updateSettings', { providers: { [provider]: { enabled } } })
  const { providers } = await providerList(computer, false)
  // The news of it may still be on its way; until then the switch would jump back.
  return {
    providers: providers.map(status => (status.provider === provider ? switched(status, enabled) : status)),
  }
}

function switched(status: ProviderStatus, enabled: boolean): ProviderStatus {
  const wasOff = status.readiness?.state === 'error' && status.readiness.reason === 'disabled'
  return { ...status, enabled, ...(enabled && wasOff && { readiness: { state: 'checking' } }) }
}
