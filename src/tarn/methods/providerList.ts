// The agents installed on the computer, one status each, and switching them on and off.
import type { Computer } from '../adapter/computer'
import { ACTIVE_PROVIDERS } from '../agentProviders'
import { type AskOptions, done, doneIf } from '../link/ask'
import type { Reading } from '../link/requestKinds'
import type { ProviderStatus } from '../live/records'
import { providerStatuses } from '../live/shapes'

interface ProviderList {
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

/** A reply without a list fails: it must not clear the agents that are shown. */
async function asked(computer: Computer, tag: Reading, payload: object, options?: AskOptions) {
  const newest = computer.live.newestProviderStatuses()
  const answer = await computer.ask(tag, payload, providerStatuses, options)
  const providers = newest(answer.providers)
  computer.live.setProviderStatuses(providers)
  return providers
}

function refreshed(computer: Computer): Promise<ProviderStatus[]> {
  return asked(computer, 'server.refreshProviders', {}, { timeoutMs: 60_000 })
}

async function known(computer: Computer): Promise<ProviderStatus[]> {
  const { providerStatuses: held } = computer.live
  if (held?.length) return held
  const options = { timeoutMs: 10_000 }
  return asked(computer, 'provider.getCatalogSnapshot', { refreshStale: false }, options).catch(() =>
    // Older computers have no catalog.
    asked(computer, 'server.getConfig', {}),
  )
}

export async function setProviderEnabled(
  computer: Computer,
  provider: string,
  enabled: boolean,
): Promise<ProviderList> {
  await computer.set('server.updateSettings', { providers: { [provider]: { enabled } } }, done, async () => {
    const statuses = await asked(computer, 'server.getConfig', {})
    return doneIf(statuses.some(status => status.provider === provider && status.enabled === enabled))
  })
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
