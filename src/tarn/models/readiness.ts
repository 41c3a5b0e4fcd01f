// Whether an agent on the computer can be used.
import type { ProviderStatus } from '../live/records'

export function isProviderReady({ enabled, readiness, available }: ProviderStatus): boolean {
  if (enabled === false) return false
  return readiness ? readiness.state === 'ready' : available === true
}

/** It can't be used yet, and nobody knows that it can't: a computer that starts looks at one agent after the other. */
export function isProviderBeingChecked({ enabled, readiness }: ProviderStatus): boolean {
  return enabled !== false && readiness?.state === 'checking'
}

/** The same text as long as no agent comes, goes or changes whether it can be used. */
export function providerReadinessSignature(providerStatuses: readonly ProviderStatus[]): string {
  return providerStatuses
    .map(({ instanceId, enabled, readiness, status, available }) =>
      [instanceId, enabled !== false, readiness?.state ?? status, available].join(':'),
    )
    .sort()
    .join('|')
}
