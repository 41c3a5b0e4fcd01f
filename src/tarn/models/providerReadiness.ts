// Whether an agent on the computer can be used.
import type { ProviderStatus } from '../live/projectAndThreadRecords'
import { serviceState } from '../usage/providerServices'

export function isProviderReady({ enabled, readiness, available }: ProviderStatus): boolean {
  if (enabled === false) return false
  return readiness ? readiness.state === 'ready' : available === true
}

/**
 * Whether the computer is still checking if the agent can be used. After a start, it checks one agent after the other.
 */
export function isProviderBeingChecked({ enabled, readiness }: ProviderStatus): boolean {
  return enabled !== false && readiness?.state === 'checking'
}

/**
 * Whether the agent may become available again without the user's help. False if it is signed out, turned off or not
 * installed.
 */
export function isTemporarilyUnavailable(status: ProviderStatus): boolean {
  return ['checking', 'problem'].includes(serviceState(status))
}

/** Returns a text that changes only if an agent is added or removed, or becomes available or unavailable. */
export function providerReadinessSignature(providerStatuses: readonly ProviderStatus[]): string {
  return providerStatuses
    .map(({ instanceId, enabled, readiness, status, available }) =>
      [instanceId, enabled !== false, readiness?.state ?? status, available].join(':'),
    )
    .sort()
    .join('|')
}
