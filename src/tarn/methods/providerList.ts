// Lists the agents that are installed on the computer, with one status each, and enables or disables them.
import type { ComputerClient } from '../adapter/computerClient'
import { ACTIVE_PROVIDERS } from '../agentProviders'
import type { ReadTag } from '../link/requestTagKinds'
import { done, doneIf, type RequestOptionsWithTimeout } from '../link/validatedRequests'
import type { ProviderStatus } from '../live/projectAndThreadRecords'
import { providerStatusesResponseShape } from '../live/projectAndThreadShapes'

interface ProviderList {
  /** In the order in which screens show the agents. */
  providers: ProviderStatus[]
}

export async function fetchProviderList(
  computer: ComputerClient,
  shouldRefresh: boolean,
): Promise<ProviderList> {
  return providerListOf(await (shouldRefresh ? refreshStatuses(computer) : cachedOrFetchedStatuses(computer)))
}

function providerListOf(statuses: readonly ProviderStatus[]): ProviderList {
  const providers = ACTIVE_PROVIDERS.flatMap(provider => {
    return statusToShow(statuses.filter(status => status.provider === provider)) ?? []
  })
  return { providers }
}

function statusToShow(statuses: readonly ProviderStatus[]): ProviderStatus | undefined {
  const defaultAccount = statuses.find(isDefault)
  // The agent's switch changes this account. If another one were shown, the switch would look on while the agent is off.
  if (defaultAccount?.enabled === false) return defaultAccount
  const ready = statuses.filter(isSetUp)
  return ready.find(isDefault) ?? ready[0] ?? defaultAccount ?? statuses[0]
}

const isDefault = ({ provider, instanceId }: ProviderStatus) => instanceId === provider

/** Whether the agent is set up. It may still be unable to take a message right now. */
function isSetUp({ enabled, readiness, available, authStatus }: ProviderStatus): boolean {
  if (enabled === false) return false
  return readiness?.state === 'ready' || (available === true && authStatus === 'authenticated')
}

/** Fails if the response contains no list, because an empty list would clear the agents on the screen. */
async function fetchStatuses(
  computer: ComputerClient,
  tag: ReadTag,
  payload: object,
  options?: RequestOptionsWithTimeout,
) {
  const selectNewest = computer.live.createNewestProviderStatusesSelector()
  const response = await computer.query(tag, payload, providerStatusesResponseShape, options)
  const providers = selectNewest(response.providers)
  computer.live.setProviderStatuses(providers)
  return providers
}

function refreshStatuses(computer: ComputerClient): Promise<ProviderStatus[]> {
  return fetchStatuses(computer, 'server.refreshProviders', {}, { timeoutMs: 60_000 })
}

async function cachedOrFetchedStatuses(computer: ComputerClient): Promise<ProviderStatus[]> {
  const { providerStatuses: cached } = computer.live
  if (cached?.length) return cached
  const options = { timeoutMs: 10_000 }
  return fetchStatuses(computer, 'provider.getCatalogSnapshot', { refreshStale: false }, options).catch(() =>
    // Older computers have no catalog.
    fetchStatuses(computer, 'server.getConfig', {}),
  )
}

export async function setProviderEnabled(
  computer: ComputerClient,
  provider: string,
  enabled: boolean,
): Promise<ProviderList> {
  await computer.sendOnce(
    'server.updateSettings',
    { providers: { [provider]: { enabled } } },
    done,
    async () => {
      const statuses = await fetchStatuses(computer, 'server.getConfig', {})
      const accounts = statuses.filter(status => status.provider === provider)
      // Other accounts of the agent may stay on while it is off, for example those that Tarn manages.
      const status = accounts.find(isDefault) ?? accounts[0]
      return doneIf(status !== undefined && (status.enabled !== false) === enabled)
    },
  )
  const statuses = await cachedOrFetchedStatuses(computer)
  // The computer may report the new state later. Until then, the switch would jump back.
  computer.live.setProviderEnabled(provider, enabled)
  return providerListOf(computer.live.providerStatuses ?? statuses)
}
